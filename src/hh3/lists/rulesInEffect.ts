import { memoize, memoizePair } from '@/basics/memoize'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { HH3ConditionalRule, HH3Data, HH3Rule, HH3RuleWhen, HH3Unit } from '../data/records'
import { detLegion, unitOfFill } from './force'
import { EMPTY_UNIT_CONFIG, modelCount } from './modelCounts'
import { detOaths, detSubFaction, oathChoiceOf } from './muster'
import { comparableName, overridesRule, ruleStem, sameRule } from './names'
import { groupsOf, pickedOptions, untouchedDefaults } from './optionGroups'
import { advantageNamed, advantageOfSlot, detachmentDef } from './pack'
import { type HH3Detachment, type HH3FillConfig, type HH3Roster, PARTNER_KEY_PREFIX } from './records'
import { RULE_SLOT_GRANTS, ruleGrantOfSlot } from './ruleTables'
import { rulesFromPrimaryDetachment } from './terms'
import type { UnitInSlot } from './unitInSlot'

/** A rule that a unit has. Rules without a source are printed on the unit's datasheet. */
export interface RuleEntry extends HH3Rule {
  source?: string
}

/** A note after the name of a rule that only some of the models have. */
export const bearersNote = ({ models }: HH3Rule): string =>
  models ? tr(' · {join} only', { join: models.map((name) => tg(name)).join(', ') }) : ''

/** A note after the rule's name on where it comes from; empty if the source has the same name. */
export const sourceNote = ({ name, source }: RuleEntry): string =>
  source && source !== name ? tr(' · with {source}', { source }) : ''

const stemOf = memoize((rule: HH3Rule) => ruleStem(rule.name))

/** The first line of each slot-granting rule's description, by rule. */
const grantTexts = memoize((data: HH3Data): ReadonlyMap<string, string> => {
  const rules = data.factions.flatMap((faction) => faction.units.flatMap((unit) => unit.rules))
  return new Map(
    RULE_SLOT_GRANTS.map(({ rule }) => {
      const stem = ruleStem(rule)
      const text = rules.find((entry) => stemOf(entry) === stem)?.description ?? ''
      return [rule, text.split(/\r?\n/, 1)[0]!.trim()]
    }),
  )
})

/**
 * The special rules that the unit has in its slot: printed, swapped and conditional ones, and those of its advantage.
 */
export function effectiveRules(seat: UnitInSlot): readonly RuleEntry[] {
  const { data, force, detachment, fill, unit } = seat
  const rules: RuleEntry[] = [...unit.rules]
  const find = (stem: string) => rules.findIndex((rule) => stemOf(rule) === stem)
  const remove = (stem: string) => {
    const at = find(stem)
    if (at >= 0) rules.splice(at, 1)
  }
  const add = (rule: RuleEntry) => {
    const isLike = (known: RuleEntry) => stemOf(known) === stemOf(rule) && sameRule(known.name, rule.name)
    const at = rules.findIndex(isLike)
    if (at < 0) rules.push(rule)
    else if (!rule.models && overridesRule(rule.name, rules[at]!.name)) rules[at] = rule
  }

  const grant = ruleGrantOfSlot(fill.slotKey)
  if (grant) {
    const trait = { name: grant.trait.to, description: grantTexts(data).get(grant.rule), source: grant.rule }
    const at = find(ruleStem(grant.trait.from))
    rules.splice(at < 0 ? rules.length : at, 1, trait)
    for (const name of grant.loses) remove(ruleStem(name))
  }

  const isAbsent = (model: string) =>
    unit.models.some(({ name }) => name === model) && !modelCount(unit, fill.config, model)
  for (const rule of unit.conditionalRules ?? []) {
    if (rule.models?.every(isAbsent) || !ruleWhenHolds(seat, rule.when)) continue
    if (rule.hides) remove(stemOf(rule))
    else add(conditional(rule))
  }

  for (const rule of rulesFromPrimaryDetachment(data, force, detachment, fill.role, unit)) add(rule)

  const giver = advantageOfSlot(data, fill.slotKey)
  for (const rule of giver?.seated?.grants ?? []) add({ ...rule, source: giver!.name })

  const advantage = advantageNamed(data, fill.advantage)
  if (advantage?.ruleText) {
    const source = tr("this unit's prime advantage")
    add({ name: advantage.name, description: advantage.ruleText, source })
  }
  for (const rule of advantage?.grants ?? []) {
    add({ ...rule, source: tr('{name} (prime advantage)', { name: advantage!.name }) })
  }
  return rules
}

const conditional = ({ name, description, kind, models, when }: HH3ConditionalRule): RuleEntry => ({
  name,
  description,
  ...(kind && { kind }),
  ...(models && { models }),
  source: describeRuleWhen(when),
})

/** The main army list of the force, even for an allied detachment. If two forces fight as one, each has its own. */
const armyList = ({ legion, partners }: HH3Roster, { key }: HH3Detachment): string | undefined =>
  partners && key.startsWith(PARTNER_KEY_PREFIX) ? partners[1].legion : legion

export function ruleWhenHolds(seat: UnitInSlot, when: HH3RuleWhen): boolean {
  const { data, force, detachment, fill, unit } = seat
  const holds = (inner: HH3RuleWhen) => ruleWhenHolds(seat, inner)
  if (when.any) return when.any.some(holds)
  if (when.all) return when.all.every(holds)
  if (when.not) return !holds(when.not)
  if (when.oath !== undefined) {
    const sworn = detOaths(data, force, detachment)
    if (!sworn.oaths.includes(when.oath)) return false
    return !when.choice || oathChoiceOf(sworn.choices, when.oath) === when.choice
  }
  if (when.provenance !== undefined) {
    const isOut = when.without?.some((option) => hasOption(unit, fill.config, comparableName(option)))
    return !isOut && detSubFaction(data, force, detachment).subFactions.includes(when.provenance)
  }
  if (when.armyUnit !== undefined) return armyHasUnit(data, force, detachment, when.armyUnit)
  if (when.detachment !== undefined) {
    const name = detachmentDef(data, detachment.defId)?.name ?? ''
    return comparableName(name).includes(comparableName(when.detachment))
  }
  if (when.primary !== undefined) return armyList(force, detachment) === when.primary
  if (when.advantage !== undefined) return fill.advantage === when.advantage
  if (when.option !== undefined) return hasOption(unit, fill.config, comparableName(when.option))
  return false
}

const offeredNames = memoize(
  (unit: HH3Unit): ReadonlySet<string> =>
    new Set(
      groupsOf(unit).flatMap(({ group }) => group.options.map((option) => comparableName(option.name))),
    ),
)

/** Names of everything that the unit has picked or carries by default, in lower case. */
const namesHad = memoizePair((unit: HH3Unit, config: HH3FillConfig): ReadonlySet<string> => {
  const carried = [...pickedOptions(unit, config), ...untouchedDefaults(unit, config)]
  const names = [...Object.keys(config.upgrades ?? {}), ...carried.map(({ option }) => option.name)]
  return new Set(names.map(comparableName))
})

/**
 * Whether the unit has an option or upgrade of this name. If none of its groups offers such an option, looks for the
 * name in the names of its models.
 */
const hasOption = (unit: HH3Unit, config: HH3FillConfig | undefined, name: string): boolean =>
  namesHad(unit, config ?? EMPTY_UNIT_CONFIG).has(name) ||
  (!offeredNames(unit).has(name) &&
    unit.models.some(
      (model) => modelCount(unit, config, model.name) > 0 && comparableName(model.name).includes(name),
    ))

/** The condition in words. */
export function describeRuleWhen(when: HH3RuleWhen): string {
  if (when.any) return when.any.map(describeRuleWhen).join(tr(', or '))
  if (when.all) return when.all.map(describeRuleWhen).join(tr(' and '))
  if (when.not) return tr('without {when}', { when: describeRuleWhen(when.not) })
  if (when.oath !== undefined) return when.choice ? `${when.oath} (${when.choice})` : when.oath
  if (when.provenance !== undefined) return when.provenance
  if (when.armyUnit !== undefined) return tr('a {unit} in the army', { unit: when.armyUnit })
  if (when.detachment !== undefined) return tr('the {detachment}', { detachment: when.detachment })
  if (when.primary !== undefined) return tr('{faction} as the primary', { faction: facLabel(when.primary) })
  if (when.option !== undefined) return when.option
  if (when.advantage !== undefined) return tr('{name} (prime advantage)', { name: when.advantage })
  return when.raw ?? ''
}

/** Turns "solar-auxilia" into "Solar Auxilia". */
export const facLabel = (factionId: string): string =>
  factionId.replace(/-/g, ' ').replace(/\w+/g, (word) => word[0]!.toUpperCase() + word.slice(1))

/** Whether the force has a unit whose name contains `name`, in any detachment of the same legion as `detachment`. */
export function armyHasUnit(
  data: HH3Data,
  force: HH3Roster,
  detachment: HH3Detachment | undefined,
  name: string,
): boolean {
  const legion = detLegion(force, detachment)
  return force.detachments.some(
    (other) =>
      detLegion(force, other) === legion &&
      other.fills.some((fill) => unitOfFill(data, fill)?.name.includes(name)),
  )
}
