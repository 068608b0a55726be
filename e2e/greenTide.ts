import type { BattleSession } from '../src/w40k/battle/records'
import { army, battle } from '../src/w40k/battle/testing'

/** Ana's list "Green Tide" in a battle against Bo's Necrons. */
export const greenTideBattle = (fields: Partial<BattleSession> = {}) =>
  battle({
    rosterId: 'mine',
    rosterName: 'Green Tide',
    myName: 'Ana',
    myFactionId: 'orks',
    myDetachments: ['War Horde'],
    opponentName: 'Bo',
    opponentFactionId: 'necrons',
    opponentArmy: {
      ...army('necrons', [{ name: 'Necron Warriors', unitId: 'necron-warriors' }]),
      detachments: ['Awakened Dynasty'],
    },
    primaryMission: 'Immovable Object',
    opponentPrimaryMission: 'Immovable Object',
    secondaryMode: 'fixed',
    ...fields,
  })
