import type { Composition, Datasheet, ModelProfile } from '../../../src/w40k/data/records.ts'
import { baseSizeOf, statlineOf } from './baseSizes.ts'
import { type CardWithKit, cardKit } from './cardKit.ts'
import type { PrintedRule, PrintedSheet } from './cards.ts'
import { applyPrices, roleOf, type SheetFacts } from './datasheet.ts'
import { CORE_RULES_PATTERN, fold, slug, withoutLegends } from './names.ts'
import type { PricedUnit } from './points.ts'
import { LEADER_ABILITY } from './printed.ts'
import { weaponsInKits } from './profiles.ts'
import { factsFromAbilityTexts } from './wordings.ts'

/** Converts the card of a codex datasheet that no catalogue has, with prices from the points document. */
export function codexSheet(
  card: CardWithKit,
  unit: PricedUnit,
  { wording, spelled }: { wording: (text: string) => string; spelled: (name: string) => string },
): { sheet: SheetFacts; problems: string[] } {
  const name = withoutLegends(card.name)
  const all = [...unit.tiers, ...(unit.later?.tiers ?? [])].map(({ models }) => models)
  const sizes = [...new Set(all)].sort((a, b) => a - b)
  const printed = { ...card, weapons: card.weapons.map((row) => ({ ...row, name: spelled(row.name) })) }
  const { composition, problems } = cardKit(printed, sizes)
  const legends = unit.legends || card.legends
  const mark = legends ? ' [Legends]' : ''
  for (const model of composition.models) {
    const own = statlineOf(model.name, card.statlines)
    if (own) model.statMatch = `${own.label}${mark}`
    if (model.statMatch === model.name) delete model.statMatch
  }
  const abilities = card.abilities.filter((rule) => !LEADER_ABILITY.test(rule.name))
  const rules = abilities.filter(({ text }) => !text).map((rule) => rule.name)
  const sheet: SheetFacts = {
    id: slug(name),
    name,
    ...keywordsOf(card, name),
    statlines: card.statlines.map((line) => ({
      ...line,
      label: `${line.label}${mark}`,
      base: baseSizeOf(card.base, line.label),
    })),
    weapons: carried(printed, composition),
    abilities: abilities.map((rule) => ({
      name: rule.name,
      description: '',
      ...((card.kit.gear.includes(rule.name) || isGranted(rule.name, composition)) &&
        isOptional(rule.name, composition) && { wargearConditional: true }),
    })),
    ruleRefs: rules,
    composition,
    pricing: [],
    ...(legends && { legends: true }),
    ...(card.codex && { codexOf: card.codex, codexAlias: `codex-${slug(name)}` }),
    ...(unit.support && { support: true }),
    ...(unit.leads.length && { attachTo: unit.leads }),
    wordings: Object.fromEntries(
      abilities.filter(({ text }) => text).map((rule) => [rule.name, wording(rule.text)]),
    ),
  }
  if (card.invulnerable) applySaves(sheet, card.invulnerable, mark)
  applyPrices(unit, sheet, problems)
  Object.assign(sheet, factsFromAbilityTexts(abilities.filter(hasOwnText)))
  return { sheet, problems }
}

const hasOwnText = ({ name, text }: PrintedRule) => text && !CORE_RULES_PATTERN.test(name)

/**
 * The keywords and the role of a datasheet. A keyword such as "Character (Ancient model)" only belongs to the model in
 * brackets.
 */
function keywordsOf(
  card: PrintedSheet,
  name: string,
): Pick<Datasheet, 'keywords' | 'modelKeywords' | 'cardFactionKeywords' | 'role'> {
  const some = new Map<string, string[]>()
  const keywords: string[] = []
  for (const printed of card.keywords) {
    const [, keyword = '', model = ''] = /^(.+) \((.+) model\)$/.exec(printed) ?? []
    if (keyword) some.set(keyword, [...(some.get(keyword) ?? []), model])
    else if (fold(printed) !== fold(name)) keywords.push(printed)
  }
  const modelKeywords = [...some].map(([keyword, models]) => ({ keyword, models }))
  const role = roleOf(keywords)
  return {
    keywords: [...keywords, name],
    ...(modelKeywords.length && { modelKeywords }),
    cardFactionKeywords: card.factionKeywords,
    ...(role && { role }),
  }
}

/** Adds `ref` to weapons that no model can carry. */
function carried({ weapons }: PrintedSheet, composition: Datasheet['composition']) {
  const held = new Set(weaponsInKits({ composition }))
  return weapons.map((weapon) => (held.has(weapon) ? weapon : { ...weapon, ref: true }))
}

/** Whether a wargear option gives the ability. Some cards print the rules of wargear among the unit's own. */
const isGranted = (ability: string, { models }: Composition): boolean =>
  models.some(({ weaponGroups }) =>
    weaponGroups.some(({ options }) => options.some((option) => option.grantsAbility?.includes(ability))),
  )

const isOptional = (ability: string, { models }: Composition): boolean =>
  !models.every((model) => model.fixedAbilities?.some(({ name }) => name === ability))

/** Reads saves such as "5+", "5+ against ranged attacks", or "Gaius Silva: 5+, Veteran Sergeant Metaurus: 4+ only". */
function applySaves(sheet: SheetFacts, save: string, mark: string): void {
  const own = [...save.matchAll(/([A-Z][^:,]+): (\d\+)/g)]
  for (const [, model = '', value] of own) {
    const line: ModelProfile | undefined = sheet.statlines.find(({ label }) => label === `${model}${mark}`)
    if (line) line.InvSv = value
  }
  if (!own.length)
    sheet.abilities.push({ name: 'Invulnerable Save', description: / /.test(save) ? `${save}.` : save })
}
