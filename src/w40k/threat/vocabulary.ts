import { norm } from '@/basics/names'
import { codexBaseName } from '@/w40k/data/codex'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { getEditionFactions, getFactionData } from '@/w40k/data/registry'
import { memoByRecord } from '@/w40k/lists/memo'
import { unitKeywords } from '@/w40k/lists/rules/cards/cardKeywords'
import { isLegionDaemon, isMadeOfKeywords, supportScopeAdmits } from './effects/supportScope'
import type { EffectSpec } from './records'
import { modelCountIn, type SideForce } from './sides'

// Tells whether a side has a keyword that a condition names, or may have it because a player chooses it.

const fold = (keyword: string) => norm(codexBaseName(keyword.trim()))

const wordsOf = (unit: Datasheet): string[] => [unit.name, ...unitKeywords(unit)]

const printedBy = memoByRecord(
  ({ name, units }: Faction): ReadonlySet<string> => new Set([name, ...units.flatMap(wordsOf)].map(fold)),
)

/**
 * Whether any datasheet prints the keyword. Checks the side's own faction first, since reading all factions takes a
 * while.
 */
function isPrinted(keyword: string, { edition, factionId }: SideForce): boolean {
  const own = getFactionData(edition, factionId)
  if (own && printedBy(own).has(keyword)) return true
  return getEditionFactions(edition).some((faction) => printedBy(faction).has(keyword))
}

/** Whether a side has a keyword. "elected": no datasheet prints it, so the player may have chosen it. */
export type KeywordStatus = boolean | 'elected'

export type KeywordLookup = (keyword: string) => KeywordStatus

export function keywordLookupOf(force: SideForce, units: readonly Datasheet[]): KeywordLookup {
  const factions = force.units
    .filter(({ unit }) => !isLegionDaemon(unit))
    .map(({ factionId }) => getFactionData(force.edition, factionId)?.name ?? '')
  const own = new Set([...factions, ...units.flatMap(wordsOf)].map(fold))
  return (keyword) => {
    const wanted = fold(keyword)
    // "Emperor's Children Character" is two keywords.
    const made = (has: (word: string) => boolean) => has(wanted) || isMadeOfKeywords(wanted.split(' '), has)
    return made((word) => own.has(word)) || (made((word) => isPrinted(word, force)) ? false : 'elected')
  }
}

const isLedBy = (phrases: readonly string[], { units }: SideForce): boolean =>
  units.some((unit) => unit.character && supportScopeAdmits({ phrases }, [unit]))

/**
 * The effects whose conditions the side meets. A condition that depends on a player's choice is added to the effect's
 * assumptions.
 */
export function effectSpecsWithConditionsMet(
  specs: readonly EffectSpec[],
  held: KeywordLookup,
  force: SideForce,
): EffectSpec[] {
  return specs.flatMap((spec): EffectSpec[] => {
    if (!spec.unitIf) return [spec]
    const {
      text,
      anyKeywords = [],
      allKeywords = [],
      noneKeywords = [],
      leaders,
      minModels = 0,
    } = spec.unitIf
    if ((leaders && !isLedBy(leaders, force)) || modelCountIn(force) < minModels) return []
    const any = anyKeywords.map(held).find(Boolean)
    const all = allKeywords.map(held)
    if ((anyKeywords.length && !any) || all.includes(false) || noneKeywords.some(held)) return []
    const elected = any === 'elected' || all.includes('elected')
    return elected && text ? [{ ...spec, assumes: [...spec.assumes, text] }] : [spec]
  })
}
