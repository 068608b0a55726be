import { lowerKey } from '@/basics/names'
import type { Datasheet } from '@/w40k/data/records'
import { memoByRecord } from '@/w40k/lists/memo'
import { unitKeywords } from '@/w40k/lists/rules/cards/cardKeywords'
import type { SupportScope } from '../records'

// Decides which units another unit's ability reaches.

/** Keywords that rules give to all units of a faction, though their cards don't print them. */
const IMPLIED: Record<string, readonly string[]> = {
  'chaos-space-marines': ['heretic astartes'],
  'death-guard': ['heretic astartes'],
  'emperors-children': ['heretic astartes'],
  'thousand-sons': ['heretic astartes'],
  'world-eaters': ['heretic astartes'],
  aeldari: ['aeldari'],
  drukhari: ['aeldari'],
  'imperial-agents': ['imperial agents'],
}
const DAEMONS = ['blood legions', 'plague legions', 'legions of excess', 'scintillating legions']

/**
 * Whether the unit is one of the daemons among a legion's datasheets. Rules that name the legion's units don't apply to
 * them.
 */
export const isLegionDaemon = (unit: Datasheet): boolean =>
  unitKeywords(unit).some((keyword) => DAEMONS.includes(lowerKey(keyword)))

const keywordsOf = memoByRecord((_unit: Datasheet) => new Map<string, ReadonlySet<string>>())

function supportKeywords(factionId: string, unit: Datasheet): ReadonlySet<string> {
  const before = keywordsOf(unit).get(factionId)
  if (before) return before
  const own = [...unitKeywords(unit), unit.name].map(lowerKey)
  const ofFaction = [...(IMPLIED[factionId] ?? []), factionId, factionId.replaceAll('-', ' ')]
  const keywords = new Set(isLegionDaemon(unit) ? own : [...own, ...ofFaction])
  keywordsOf(unit).set(factionId, keywords)
  return keywords
}

/** Whether the words consist of keywords that `has` accepts, as in "Adeptus Astartes Vehicle". */
export function isMadeOfKeywords(words: readonly string[], has: (keyword: string) => boolean): boolean {
  if (!words.length) return true
  return [4, 3, 2, 1].some(
    (count) =>
      count <= words.length &&
      has(words.slice(0, count).join(' ')) &&
      isMadeOfKeywords(words.slice(count), has),
  )
}

/** Whether another unit's ability reaches this unit. `family`: the unit itself, then those attached to it. */
export function supportScopeAdmits(
  scope: SupportScope | undefined,
  family: readonly { factionId: string; unit: Datasheet }[],
): boolean {
  if (!scope) return true
  const sets = family.map(({ factionId, unit }) => supportKeywords(factionId, unit))
  const has = (keyword: string) => sets.some((keywords) => keywords.has(keyword))
  if (scope.excludeKeywords?.some((keyword) => has(lowerKey(keyword)))) return false
  const { phrases = [] } = scope
  return !phrases.length || phrases.some((phrase) => isMadeOfKeywords(lowerKey(phrase).split(' '), has))
}
