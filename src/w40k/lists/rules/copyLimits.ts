import { tr } from '@/i18n/tr'
import type { Datasheet } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { memoByRecord } from '../memo'
import { battleSizeIn, playRulesOf } from '../playRules'
import type { Roster } from '../records'
import { hasRole, isBattleline, type RoleContext, rosterDetachments } from './roles'
import { rosterWarlord } from './warlord'

/** The parts of a list that decide how many copies of a datasheet it may hold. */
export interface CopyLimitContext extends RoleContext {
  pointsLimit: number
  detachmentNames: readonly string[]
  gameType?: Roster['gameType']
}

export function datasheetMax(datasheet: Datasheet | undefined, context: CopyLimitContext): number {
  if (hasRole(datasheet, 'Epic Hero')) return 1
  const { battleline, other } = battleSizeIn(playRulesOf(context), context.pointsLimit)
  const many =
    isBattleline(datasheet, context.detachmentNames, context) || hasRole(datasheet, 'Dedicated Transport')
  return many ? battleline : other
}

/** The list's settings that decide how many copies of a datasheet of its own faction it may have. */
export const copyLimitContext = memoByRecord(
  (roster: Roster): CopyLimitContext => ({
    factionId: roster.factionId,
    edition: rosterEdition(roster),
    gameType: roster.gameType,
    pointsLimit: roster.pointsLimit,
    detachmentNames: roster.detachmentNames,
    warlord: rosterWarlord(roster),
  }),
)

/** The copy limits of allies don't depend on the list's detachments and Warlord. */
export const allyCopyLimitContext = (roster: Roster, factionId: string): CopyLimitContext => ({
  ...copyLimitContext(roster),
  factionId,
  detachmentNames: [],
  warlord: null,
})

const copyKey = (unitId: string, alliedFactionId = '') => `${alliedFactionId}|${unitId}`

const copies = memoByRecord((roster: Roster) => {
  const counts = new Map<string, number>()
  for (const { unitId, alliedFactionId } of roster.units) {
    const key = copyKey(unitId, alliedFactionId)
    counts.set(key, (counts.get(key) ?? 0) + 1)
  }
  return counts
})

export const copyCountOf = (roster: Roster, datasheet: Datasheet, alliedFactionId?: string) =>
  copies(roster).get(copyKey(datasheet.id, alliedFactionId)) ?? 0

export const copyLimitLabel = (max: number) => tr('max {max}', { max })

/** The Enhancements and Upgrades that chosen detachments grant for free. */
export const grantedEnhancementNames = memoByRecord(
  (roster: Roster): ReadonlySet<string> =>
    new Set(
      rosterDetachments(roster)
        .flatMap((detachment) => [...(detachment.enhancements ?? []), ...(detachment.upgrades ?? [])])
        .filter((item) => item.granted)
        .map((item) => item.name),
    ),
)
