import type { HH3ConditionalRule, HH3Rule, HH3RuleWhen, HH3UnitOrSubUnit } from '@/hh3/data/records'
import { ruleStem } from '@/hh3/lists/names'
import type { Node } from '../source/catalogue.ts'
import { isExplanatoryRule, mentionsRuleWithValue, missingRules, rulesInDetachment } from './cards.ts'
import {
  type ConditionContext,
  conditionsOf,
  isHidden,
  minCountOf,
  modifiersOf,
  nameOf,
  withArmySelections,
  withUnitSelections,
} from './conditionContext.ts'
import { contextWithPick, incompatibleUnitCondition, type OptionContext } from './gates.ts'
import { disciplineTraits, isPsychic, isRuleOfPsychicPower, ruleName } from './items.ts'
import { isBulky, isRuleOnly, kitOf, modelsOf, startingKit, subUnitsIn } from './kit.ts'
import { ASTARTES_LISTS, LEGIONS_SHARED_LIST } from './lists.ts'
import { correctedSpelling } from './names.ts'
import { profilesAndRulesOf } from './profiles.ts'

/** Rules that are the faction traits of the Mechanicum. */
export const MECHANICUM_TRAITS =
  /^(?:Archimandrite|Cybernetica|Lacrymaerta|Macrotek|Malagra|Myrmidax|Reductor|Bonded (?:Automata|Reductor))$/

/** The doctrine that a Solar Auxilia army chooses, as named in the sources. */
const DOCTRINE = /^Cohort Doctrine: /

/** Traits such as "Iron Tercio", which units of the Solar Auxilia only have in the detachment of the same name. */
const TERCIO = /^\w+ Tercio$/

/** The army, option, detachment or advantage on which a rule depends. */
function whenOf(info: Node, place: OptionContext, isThere: boolean): HH3RuleWhen | undefined {
  const { armies, world, tree } = place
  const changes = (other: ConditionContext) => isHidden(info, other) === isThere
  const warband = { ...world, list: armies.catalogue('blackshields') }
  const canSwear = place.lists.includes('blackshields')
  const oath =
    canSwear &&
    !changes(warband) &&
    armies.oaths.find(([, ids]) => changes(withArmySelections(warband, ...ids)))
  if (oath) return { oath: oath[0] }
  const provenance = armies.provenances.find((id) => changes(withArmySelections(world, id)))
  if (provenance) return { provenance: correctedSpelling(tree.target(provenance)?.name ?? '') }
  const company = armies.companions.find(([, ids]) => changes(withArmySelections(world, ...ids)))
  if (company) return { armyUnit: company[0] }
  const legions = place.lists.filter((list) => changes({ ...world, list: armies.catalogue(list) }))
  if (legions.length === 1) return { primary: legions[0]! }
  if (legions.length) return { any: legions.map((primary) => ({ primary })) }
  const asked = modifiersOf(info)
    .flatMap(({ holders }) => holders.flatMap(conditionsOf))
    .map(({ childId }) => childId)
  const doctrine = asked.find(
    (id) => DOCTRINE.test(tree.target(id)?.name ?? '') && changes(withArmySelections(world, id)),
  )
  if (doctrine) return { provenance: tree.target(doctrine)!.name!.replace(DOCTRINE, '') }
  if (!isThere && TERCIO.test(info.name ?? '')) return { detachment: info.name! }
  // Find the option on which the rule depends. If a condition checks a category that the unit only gains with an
  // option, use that option.
  const pick = asked
    .map((id) => place.kinds?.get(id) ?? id)
    .find((id) => tree.target(id)?.type === 'upgrade' && changes(contextWithPick(place, world, id)))
  const name = pick && correctedSpelling(tree.target(pick)?.name ?? '')
  // Clone and Aberrant are choices of an oath, not options of the unit.
  if (!name || name === 'Clone' || name === 'Aberrant') return undefined
  return picked(place, name)
}

const picked = ({ advantages }: OptionContext, name: string): HH3RuleWhen =>
  advantages.has(name) ? { advantage: name } : { option: name }

/** How options change the rule's name: "Bulky (3)" with a jetbike. */
function valuesOf(info: Node, place: OptionContext): { when: HH3RuleWhen; value: string }[] {
  const { tree, world, kinds } = place
  const asked = modifiersOf(info)
    .filter(({ modifier }) => modifier.field === 'name')
    .flatMap(({ holders }) => holders.flatMap(conditionsOf))
    .map(({ childId }) => kinds?.get(childId) ?? childId)
    .filter((id) => tree.target(id)?.type === 'upgrade')
  return [...new Set(asked)].map((id) => ({
    when: picked(place, correctedSpelling(tree.target(id)?.name ?? '')),
    value: ruleName(info, contextWithPick(place, world, id)),
  }))
}

interface Rules {
  rules: HH3Rule[]
  conditional: HH3ConditionalRule[]
}

/** The rules and traits of a unit, of its models, and of the items that it always carries. */
export function rulesOf(place: OptionContext, node: Node, { models: offering }: HH3UnitOrSubUnit): Rules {
  const offered = new Set(
    offering.flatMap(({ weaponGroups = [] }) =>
      weaponGroups.flatMap(({ options }) => options.map(({ name }) => name)),
    ),
  )
  const bodies = [node, ...subUnitsIn(place, node)]
  const models = bodies
    .flatMap((body) => modelsOf(place.tree, body))
    .map(({ way }) => way.at(-1)!)
    .filter((model) => !isHidden(model, place.world))
  const alwaysHad = (bearer: Node) =>
    kitOf(place, bearer)
      .fixed.map(({ way }) => way.at(-1)!)
      .filter((each) => isRuleOnly(place, each) || isBulky(place, each) || isPsychic(place, each))
  const borneBy = (bearer: Node) => (carrier: Node) => ({
    carrier,
    bearer,
    ...(!minCountOf(bearer, place.world) && { model: bearer }),
  })
  const carriers: { carrier: Node; bearer?: Node; model?: Node }[] = [
    ...bodies.map((carrier) => ({ carrier })),
    ...models.map((model) => borneBy(model)(model)),
    ...bodies.flatMap(alwaysHad).map((carrier) => ({ carrier })),
    ...models.flatMap((model) => alwaysHad(model).map(borneBy(model))),
  ]
  const isOfLegions = ASTARTES_LISTS.includes(place.home) || place.home === LEGIONS_SHARED_LIST
  const gambitsOf = (card: Node) =>
    alwaysHad(card)
      .flatMap((each) => profilesAndRulesOf(place.tree, each))
      .filter(({ typeName }) => typeName === 'Gambit')
  const cards = new Map(
    [...bodies, ...models].map((card) => [
      card,
      { ...card, profiles: [...(card.profiles ?? []), ...gambitsOf(card)] },
    ]),
  )
  const rules = new Map<string, HH3Rule>()
  const conditional: HH3ConditionalRule[] = []
  const told = carriers.flatMap(({ carrier, ...borne }) => {
    const equipped = withUnitSelections(place.world, ...startingKit(place.tree, carrier, place))
    return profilesAndRulesOf(place.tree, carrier).map((info) => ({ info, carrier, ...borne, equipped }))
  })
  /** The models that have the rule. If `isThere` is false, those that can gain it. Empty if that is the whole unit. */
  const onlyOf = (name: string, isThere = true): Pick<HH3Rule, 'models'> => {
    const bearers = new Set(
      told
        .filter(
          ({ info, equipped }) =>
            isHidden(info, place.world) !== isThere && ruleName(info, equipped) === name,
        )
        .map(({ bearer }) => bearer),
    )
    if (bearers.has(undefined) || bearers.size === models.length) return {}
    return { models: [...bearers].map((bearer) => correctedSpelling(nameOf(bearer!, place.world))) }
  }
  const ofEach = models.map((model) =>
    told.flatMap(({ info, carrier, equipped }) => (carrier === model ? ruleName(info, equipped) : [])),
  )
  for (const { info, carrier, model, equipped } of told) {
    const isTrait = info.typeName === 'Traits'
    if (!info.isRule && !isTrait) continue
    // Skip this trait for units of other armies: the catalogue only gives it to them so that they can use the Legions'
    // shared list.
    if (info.name?.trim() === '[Legiones Astartes]' && !isOfLegions) continue
    const name = ruleName(info, equipped)
    const card = cards.get(carrier)
    if (card ? isExplanatoryRule(card, name) : isRuleOfPsychicPower(place, carrier, name)) continue
    const ofGear = (card ? alwaysHad(carrier) : [carrier]).flatMap((each) =>
      profilesAndRulesOf(place.tree, each),
    )
    const tellers = ofGear.filter(({ isRule }) => isRule)
    if (mentionsRuleWithValue(tellers, name)) continue
    // Skip a rule that the unit's own card already has with another value: some daemons have a better value than their
    // trait gives to all daemons.
    if (!card && [...rules.keys()].some((known) => known !== name && ruleStem(known) === ruleStem(name)))
      continue
    const rule = { name, ...((isTrait || MECHANICUM_TRAITS.test(name)) && { kind: 'trait' }) }
    const isThere = !isHidden(info, place.world)
    // A rule of an optional model depends on that model, unless all other models have the rule, too.
    if (model && !ofEach.every((names) => names.includes(name))) {
      const when = { option: correctedSpelling(nameOf(model, place.world)) }
      if (isThere && !rules.has(name)) conditional.push({ ...rule, when })
      continue
    }
    if (isThere && !rules.has(name)) rules.set(name, { ...rule, ...onlyOf(name) })
    const when = whenOf(info, place, isThere)
    if (when) conditional.push({ ...rule, ...(isThere ? { hides: true } : onlyOf(name, false)), when })
    if (!isThere || isTrait) continue
    for (const { when, value } of valuesOf(info, place))
      if (value !== name && (!when.option || offered.has(when.option)))
        conditional.push({ name, hides: true, when }, { name: value, when })
  }
  // Hide Slow and Purposeful while a model has armour in which it moves faster. The sources don't do that for Gorgon
  // armour, nor for the Warmonger.
  const slow = 'Slow and Purposeful'
  const lighter = offering.flatMap(({ statline, variants = [] }) =>
    variants.filter((variant) => Number(variant.statline.M) > Number(statline?.M)).map(({ label }) => label),
  )
  for (const option of rules.has(slow) ? new Set(lighter) : [])
    if (!conditional.some(({ name, when }) => name === slow && when.option === option))
      conditional.push({ name: slow, hides: true, when: { option } })
  const disciplines = carriers
    .flatMap(({ carrier }) => disciplineTraits(carrier))
    .map((name): HH3Rule => ({ name, kind: 'trait' }))
  for (const rule of [...disciplines, ...missingRules(place, node, offering)])
    if (!rules.has(rule.name)) rules.set(rule.name, rule)
  // If an item is no longer available, neither are the rules that it gave.
  for (const { carrier } of carriers) {
    const { notBeside: armyUnit } = incompatibleUnitCondition([{ ...carrier, group: false }], place)
    const names = profilesAndRulesOf(place.tree, carrier).map((info) => ruleName(info, place.world))
    const brought = [...names, ...disciplineTraits(carrier)].flatMap((name) => rules.get(name) ?? [])
    if (armyUnit)
      conditional.push(...brought.map((rule) => ({ ...rule, hides: true as const, when: { armyUnit } })))
  }
  conditional.push(...rulesInDetachment(node))
  const isPrinted = ({ name, when }: HH3ConditionalRule) => when.detachment !== undefined && rules.has(name)
  return { rules: [...rules.values()], conditional: conditional.filter((rule) => !isPrinted(rule)) }
}
