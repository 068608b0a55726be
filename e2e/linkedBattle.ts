import type { Side } from '../src/battle/sides'
import { NEW_BATTLE_FIELDS } from '../src/w40k/battle/engine/battle'
import type { BattleSession } from '../src/w40k/battle/records'
import { list } from '../src/w40k/lists/testing'
import { deviceStorageWithLists } from './harness'

export const MISSION = 'Immovable Object'

/** Stored texts of a phone in a linked battle: its list, and the battle as the setup leaves it. */
export function linkedPhoneStorage(
  myName: string,
  opponentName: string,
  firstTurn: Side,
  more: Partial<BattleSession> = {},
): Record<string, string> {
  const session: BattleSession = {
    ...NEW_BATTLE_FIELDS,
    // Two phones never start at exactly the same moment.
    startedAt: `2026-03-01T10:00:00.00${firstTurn === 'me' ? 1 : 2}Z`,
    roomCode: 'ABCD',
    tracking: 'manual',
    rosterId: 'mine',
    rosterName: myName,
    myName,
    myFactionId: 'orks',
    myBattleReady: true,
    opponentName,
    opponentFactionId: 'necrons',
    primaryMission: MISSION,
    opponentPrimaryMission: MISSION,
    activeTurn: firstTurn,
    firstTurn,
    defender: firstTurn,
    pointsLimit: 2000,
    secondaryMode: 'tactical',
    secondaries: [],
    deck: ['Assassination', 'Beacon'],
    ...more,
  }
  return deviceStorageWithLists([list([], { id: 'mine', name: myName })], session)
}
