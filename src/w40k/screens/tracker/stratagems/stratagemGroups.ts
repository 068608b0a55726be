import type { Side } from '@/battle/sides'
import type { BattleSession } from '@/w40k/battle/records'
import { resolveDetachments } from '@/w40k/data/detachments'
import { EDITION_IF_UNNAMED } from '@/w40k/data/editionIds'
import type { EditionId, Stratagem } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import { inTurnOrder } from '@/w40k/data/stratagemList'
import { editionRules } from '@/w40k/lists/playRules'
import type { Roster } from '@/w40k/lists/records'
import type { playerNames } from '../names'

/** An army, described by what determines its Stratagems. */
export interface StratagemArmy {
  side: Side
  who: string
  factionId?: string
  edition?: EditionId
  detachments?: readonly string[]
}

/** The stratagems of a detachment, or those that all armies share. */
export interface StratagemGroup {
  key: string
  /** Absent for the core stratagems. */
  army?: StratagemArmy & { detachment: string }
  stratagems: readonly Stratagem[]
  openAtFirst: boolean
  /** Set if the group's Stratagems can't be used from this phone. */
  readOnly: boolean
}

/** The fields of a battle that describe its armies. */
export const STRATAGEM_ARMY_FIELDS = [
  'edition',
  'doubles',
  'myFactionId',
  'myDetachments',
  'myPartnerArmy',
  'opponentFactionId',
  'opponentArmy',
  'opponentPartnerArmy',
] as const

export function battleArmiesForStratagems(
  battle: Pick<BattleSession, (typeof STRATAGEM_ARMY_FIELDS)[number]>,
  mine: Pick<Roster, 'edition' | 'detachmentNames'> | undefined,
  names: ReturnType<typeof playerNames>,
): StratagemArmy[] {
  const shared = (side: Side, who: string, army: BattleSession['opponentArmy']) =>
    battle.doubles && army
      ? [{ side, who, factionId: army.faction, edition: army.edition, detachments: army.detachments }]
      : []
  const { opponentArmy } = battle
  return [
    {
      side: 'me',
      who: names.me,
      factionId: battle.myFactionId,
      edition: mine?.edition ?? battle.edition,
      detachments: mine?.detachmentNames ?? battle.myDetachments,
    },
    ...shared('me', names.myPartner, battle.myPartnerArmy),
    {
      side: 'opponent',
      who: names.opponent,
      factionId: battle.opponentFactionId,
      edition: opponentArmy?.edition ?? battle.edition,
      detachments: opponentArmy?.detachments,
    },
    ...shared('opponent', names.theirPartner, battle.opponentPartnerArmy),
  ]
}

interface GroupOptions {
  /** Set if two phones track the battle: this one can then use only its own side's Stratagems. */
  linked?: boolean
  readOnlyAll?: boolean
  /** Names of core stratagems that the game is played without. */
  barredCore?: readonly string[]
}

/** A group for each detachment, army by army, and at the end the core Stratagems of the first army's edition. */
export function stratagemGroups(
  armies: readonly StratagemArmy[],
  { linked = false, readOnlyAll = false, barredCore = [] }: GroupOptions = {},
): StratagemGroup[] {
  const groups = armies.flatMap((army, place) => {
    const { side, factionId = '', edition = EDITION_IF_UNNAMED, detachments } = army
    return resolveDetachments(getFactionData(edition, factionId), detachments)
      .filter(({ stratagems }) => stratagems.length > 0)
      .map(({ name, stratagems }) => ({
        key: `det:${side}:${place}:${name}`,
        army: { ...army, edition, detachment: name },
        stratagems: inTurnOrder(stratagems),
        openAtFirst: side === 'me',
        readOnly: readOnlyAll || (linked && side !== 'me'),
      }))
  })
  const { coreStratagems } = editionRules(armies[0]?.edition ?? EDITION_IF_UNNAMED)
  const core = coreStratagems.filter(({ name }) => !barredCore.includes(name))
  return [...groups, { key: 'core', stratagems: inTurnOrder(core), openAtFirst: true, readOnly: readOnlyAll }]
}

export const groupsSpanBothSides = (groups: readonly StratagemGroup[]): boolean =>
  new Set(groups.flatMap(({ army }) => army?.side ?? [])).size > 1
