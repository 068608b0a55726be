import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { BattleSession } from '@/w40k/battle/records'
import { sheetShareFor } from '@/w40k/battle/rules/sheetMarks'
import { rosterEdition } from '@/w40k/data/registry'
import type { SpawnedUnitRef } from '@/w40k/datasheets/spawnedUnits'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { RosterItem } from '@/w40k/lists/listItems'
import type { Roster } from '@/w40k/lists/records'
import type { SpawnedInBattle } from './ArmySheet'

// The armies of a battle, with the names shown on their dock buttons and sheets.

export type ArmyKey = 'me' | 'my-partner' | 'opponent' | 'opp-partner'

export interface BattleArmy {
  key: ArmyKey
  side: Side
  /** 1 for the army of the side's second player. */
  place: 0 | 1
  factionId?: string
  /** Text on the army's button in the dock. */
  title: string
  sub: string
  /** Shown at the head of the sheet. */
  playerName: string
  disabled: boolean
  roster?: Roster
  sharedArmy?: SharedArmy
}

/** The fields of a battle that describe its armies. */
export const BATTLE_ARMY_FIELDS = [
  'doubles',
  'myName',
  'myPartnerName',
  'myFactionId',
  'myPartnerArmy',
  'rosterName',
  'opponentName',
  'opponentPartnerName',
  'opponentFactionId',
  'opponentArmy',
  'opponentPartnerArmy',
] as const

type Armies = Pick<BattleSession, (typeof BATTLE_ARMY_FIELDS)[number]>

function sharedEntry(
  session: Armies,
  key: Exclude<ArmyKey, 'me'>,
  name: string,
  missing: string,
): BattleArmy {
  const army = sheetShareFor(session, key)
  const known = army !== undefined && army.units.length > 0
  return {
    key,
    side: key === 'my-partner' ? 'me' : 'opponent',
    place: key === 'opponent' ? 0 : 1,
    factionId: army?.faction ?? (key === 'opponent' ? session.opponentFactionId : undefined),
    title: name,
    sub: known ? tg(army.name) : missing,
    playerName: name,
    disabled: !known,
    sharedArmy: army,
  }
}

/** The armies of the battle. In doubles, they are grouped by side, with each teammate's army once the battle has it. */
export function battleArmies(session: Armies, roster?: Roster): BattleArmy[][] {
  const { doubles, myName, opponentName, myPartnerName, opponentPartnerName } = session
  const me: BattleArmy = {
    key: 'me',
    side: 'me',
    place: 0,
    factionId: roster?.factionId ?? session.myFactionId,
    title: myName || tr('You'),
    sub: tg(roster?.name ?? session.rosterName ?? ''),
    playerName: myName || tr('Your Army'),
    disabled: false,
    roster,
  }
  const noList = tr('No list imported')
  const opponent = sharedEntry(session, 'opponent', opponentName || tr('Opponent'), noList)
  if (!doubles) return [[me, opponent]]
  const mate = session.myPartnerArmy
    ? [sharedEntry(session, 'my-partner', myPartnerName || tr('Teammate'), tr('No list shared'))]
    : []
  const theirMate = session.opponentPartnerArmy
    ? [sharedEntry(session, 'opp-partner', opponentPartnerName || tr('Their Teammate'), noList)]
    : []
  return [
    [me, ...mate],
    [opponent, ...theirMate],
  ]
}

// ---- Route parameters for datasheets opened from an army's sheet ----

/** The route parameters by which the datasheet's page finds the army again. */
const sourceOf = ({ key, roster }: BattleArmy) =>
  key === 'me' ? { roster: roster?.id ?? '' } : { opp: '1', ...(key !== 'opponent' && { army: key }) }

const editionOf = ({ roster, sharedArmy }: BattleArmy) => rosterEdition(roster ?? sharedArmy)

export const armyUnitSheetParams = (army: BattleArmy, { ru, factionId, data }: RosterItem) => ({
  id: data?.id ?? ru.unitId,
  faction: factionId,
  edition: editionOf(army),
  uid: ru.uid,
  ...sourceOf(army),
  ...(army.key === 'me' && { battle: '1' }),
})

export const armyReferenceSheetParams = (
  army: BattleArmy,
  { unitId, factionId, edition }: SpawnedUnitRef,
) => ({
  id: unitId,
  faction: factionId,
  edition,
  ...sourceOf(army),
  spawned: '1',
})

export const spawnedUnitSheetParams = (army: BattleArmy, { id, unitId, factionId }: SpawnedInBattle) => ({
  id: unitId,
  faction: factionId,
  edition: editionOf(army),
  ...sourceOf(army),
  spawned: '1',
  spawnedId: id,
})
