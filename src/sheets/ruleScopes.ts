import { codexBaseName } from '@/data/codex'
import type { DetachmentRule, ModelKeyword, UnitScope } from '@/data/records'
import { cardKeywords } from '@/rosters/rules/cardKeywords'

/** Which units a rule, a stratagem or an effect reaches, and the rows that rules add to a datasheet. */

export interface ScopedUnit {
  name: string
  keywords: readonly string[]
  cardFactionKeywords?: readonly string[]
  modelKeywords?: readonly ModelKeyword[]
}

const fold = (text: string) => text.trim().toLowerCase()
const unitKey = (name: string) => fold(codexBaseName(name.trim()))

export function scopeApplies(scope: UnitScope | null | undefined, unit: ScopedUnit): boolean {
  if (!scope) return true
  const ofModels = (unit.modelKeywords ?? []).map((row) => row.keyword)
  // A card's own name is a keyword of it, whether or not the data repeats it among them.
  const words = new Set([codexBaseName(unit.name), ...cardKeywords(unit), ...ofModels].map(fold))
  const has = (keyword: string) => words.has(fold(keyword))
  const isUnit = (name: string) => unitKey(name) === unitKey(unit.name)
  const { units = [], keywords = [], allKeywords = [], anyOf, excludeKeywords, excludeUnits } = scope
  if (excludeKeywords?.some(has) || excludeUnits?.some(isUnit)) return false
  if (anyOf?.length) return anyOf.some((other) => scopeApplies(other, unit))
  if (!units.length && !keywords.length && !allKeywords.length) return true
  return units.some(isUnit) || keywords.some(has) || (allKeywords.length > 0 && allKeywords.every(has))
}

export const detachmentRuleApplies = (rule: Pick<DetachmentRule, 'appliesTo'>, unit: ScopedUnit): boolean =>
  scopeApplies(rule.appliesTo, unit)

/** A row gathered for a datasheet, before rows are put in order. */
export interface ExtraRow {
  name: string
  description: string
  kind: 'Wargear' | 'Leader' | 'Army' | 'Active' | 'Detachment' | 'Enhancement' | 'Upgrade' | 'Crusade' | ''
  modelsOnly?: boolean
}

/** The rule, then what it gives; a grant may be for single models only. */
export function detachmentRuleRows(
  { name, description, grants = [] }: Pick<DetachmentRule, 'name' | 'description' | 'grants'>,
  withModelGrants = true,
): ExtraRow[] {
  const rows: ExtraRow[] = [{ name, description, kind: 'Detachment' }]
  for (const grant of grants) {
    if (grant.modelsOnly && !withModelGrants) continue
    const row: ExtraRow = { name: grant.name, description: grant.description, kind: 'Detachment' }
    rows.push(grant.modelsOnly ? { ...row, modelsOnly: true } : row)
  }
  return rows
}
