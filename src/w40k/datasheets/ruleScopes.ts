import { norm, wordsWithoutPunctuation } from '@/basics/names'
import { codexBaseName } from '@/w40k/data/codex'
import type {
  DatasheetAbility,
  DetachmentRule,
  Enhancement,
  ModelKeyword,
  RuleGrant,
  UnitScope,
} from '@/w40k/data/records'
import { cardKeywords, unitKeywords } from '@/w40k/lists/rules/cards/cardKeywords'

// Decides which units a rule, a stratagem or an effect reaches, and makes the rows that rules add to a datasheet.

export interface UnitWithKeywords {
  name: string
  keywords: readonly string[]
  cardFactionKeywords?: readonly string[]
  modelKeywords?: readonly ModelKeyword[]
}

/**
 * Unit name in the scope of a rule that applies to none of the army's own units, so that no datasheet shows the rule.
 */
export const NO_UNIT = '-'

const unitKey = (name: string) => norm(codexBaseName(name.trim()))

function keywordTest(unit: UnitWithKeywords): (keyword: string) => boolean {
  // A unit's name counts as one of its keywords, even if the data doesn't list it.
  const words = new Set([codexBaseName(unit.name), ...unitKeywords(unit)].map(norm))
  return (keyword) => words.has(norm(keyword))
}

/** Whether the scope excludes the unit because of one of its keywords. */
export const excludesByKeyword = (scope: UnitScope | undefined, unit: UnitWithKeywords): boolean =>
  Boolean(scope?.excludeKeywords?.some(keywordTest(unit)))

export function scopeApplies(scope: UnitScope | null | undefined, unit: UnitWithKeywords): boolean {
  if (!scope) return true
  const has = keywordTest(unit)
  const isUnit = (name: string) => unitKey(name) === unitKey(unit.name)
  const { units = [], keywords = [], allKeywords = [], anyOf, excludeKeywords, excludeUnits } = scope
  if (excludeKeywords?.some(has) || excludeUnits?.some(isUnit)) return false
  if (anyOf?.length) return anyOf.some((other) => scopeApplies(other, unit))
  if (!units.length && !keywords.length && !allKeywords.length) return true
  return units.some(isUnit) || keywords.some(has) || (allKeywords.length > 0 && allKeywords.every(has))
}

export const detachmentRuleApplies = (
  rule: Pick<DetachmentRule, 'appliesTo'>,
  unit: UnitWithKeywords,
): boolean => scopeApplies(rule.appliesTo, unit)

/** Whether the rule applies to all of the unit's models, not only to those with a keyword of their own. */
export const ruleAppliesToAllModels = (
  rule: Pick<DetachmentRule, 'appliesTo'>,
  unit: UnitWithKeywords,
): boolean => detachmentRuleApplies(rule, { ...unit, modelKeywords: [] })

/** True if the rule applies to the unit itself or to the attached unit that it is part of. */
export function detachmentRuleReaches(
  rule: Pick<DetachmentRule, 'appliesTo'>,
  unit: UnitWithKeywords,
  family: readonly UnitWithKeywords[] = [],
): boolean {
  if (detachmentRuleApplies(rule, unit)) return true
  if (!family.length) return false
  const keywords = [...new Set([unit, ...family].flatMap(cardKeywords))]
  return (
    detachmentRuleApplies(rule, { ...unit, keywords }) ||
    family.some((member) => detachmentRuleApplies(rule, member))
  )
}

/** Whether a datasheet prints the rule among its abilities, perhaps with a remark in brackets behind it. */
export function carriesRuleAbility(
  abilities: readonly Pick<DatasheetAbility, 'name'>[] | undefined,
  name: string,
): boolean {
  const wanted = norm(name)
  return (abilities ?? []).some((ability) => {
    const own = norm(ability.name)
    return own === wanted || own.startsWith(`${wanted} (`)
  })
}

/** Whether the rule lets units gain the Character keyword when the army is mustered. */
export const isCharacterUpgradeRule = ({
  name,
  description,
}: Pick<DetachmentRule, 'name' | 'description'>): boolean =>
  norm(name) === 'keywords' &&
  /\bgain the Character keyword\b/i.test(description) &&
  /\b(?:pick|muster)\b/i.test(description)

/** An ability row added to those of the datasheet itself, such as one for an army rule, an Enhancement or wargear. */
export interface ExtraRow {
  name: string
  description: string
  kind: 'Wargear' | 'Leader' | 'Army' | 'Active' | 'Detachment' | 'Enhancement' | 'Upgrade' | 'Crusade' | ''
  modelsOnly?: boolean
}

/**
 * A row for the rule, then one for each ability that it grants. Pass false to leave out abilities that only some models
 * get.
 */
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

/** Whether the item's own text already says what the grant says. */
function grantSaidInFull(item: Pick<Enhancement, 'text'>, grant: Pick<RuleGrant, 'description'>): boolean {
  const words = wordsWithoutPunctuation(grant.description ?? '')
  return words !== '' && wordsWithoutPunctuation(item.text ?? '').includes(words)
}

/**
 * Ability rows for an Enhancement or Upgrade: one with its own text, then one for each rule that it grants, unless that
 * text already contains the rule.
 */
export function enhancementRows(
  item: Pick<Enhancement, 'name' | 'text' | 'grants'>,
  kind: 'Enhancement' | 'Upgrade',
): ExtraRow[] {
  const grants = (item.grants ?? []).filter((grant) => !grantSaidInFull(item, grant))
  return [
    { name: item.name, description: item.text ?? '', kind },
    ...grants.map(({ name, description }) => ({ name, description: description ?? '', kind })),
  ]
}
