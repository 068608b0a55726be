/*
 * Collects the weapon keywords that the list's detachment rules grant to a unit, testing each
 * rule's reach first and then the subject of each grant, against the unit and those joined with
 * it.
 */
import type { Faction } from '@/w40k/data/records'
import { memoByRecord } from '@/w40k/lists/memo'
import { cardKeywords, unitKeywords } from '@/w40k/lists/rules/cards/cardKeywords'
import type { WeaponKeywordGrant } from '@/w40k/lists/stats/attachedUnitRecords'
import { detachmentWeaponGrants, grantReaches } from '@/w40k/lists/stats/detachmentGrants'
import { detachmentRuleApplies, detachmentRuleReaches } from '../ruleScopes'
import type { SheetContext } from './sheetContext'

/**
 * The distinct keywords of the whole faction, kept per faction record because grantReaches needs
 * them for each grant.
 */
const vocabularyOf = memoByRecord((faction: Faction): string[] => [
  ...new Set(faction.units.flatMap(unitKeywords)),
])

export function detachmentGrantsFor({
  input,
  faction,
  detachments,
  fielded,
}: SheetContext): WeaponKeywordGrant[] {
  const others = input.family?.units ?? []
  const grants = new Map<string, WeaponKeywordGrant>()
  const own = unitKeywords(fielded)
  const family = [...own, ...others.flatMap(cardKeywords)]
  for (const rule of detachments.flatMap(({ rules = [] }) => rules)) {
    const given = detachmentWeaponGrants(rule)
    if (!faction || !given.length || !detachmentRuleReaches(rule, fielded, others)) continue
    const applies = detachmentRuleApplies(rule, fielded)
    for (const grant of given) {
      // A grant to "models" must fit this unit's own keywords and rule; another grant may also
      // match through a joined unit.
      const ofModels = grant.subjectNoun === 'models'
      if (ofModels && !applies) continue
      if (!grantReaches(grant.subject, ofModels ? own : family, vocabularyOf(faction))) continue
      // Rules can repeat a grant. The first with the same keyword, kind and source is kept.
      const key = [grant.keyword, grant.kind, grant.source].join('|')
      if (!grants.has(key)) grants.set(key, grant)
    }
  }
  return [...grants.values()]
}
