import type {
  HH3Model,
  HH3ModelPool,
  HH3OptionGroup,
  HH3SizeCap,
  HH3SubUnit,
  HH3UnitOrSubUnit,
  HH3Upgrade,
  HH3Weapon,
} from '@/hh3/data/records'
import type { Node } from '../source/catalogue.ts'
import {
  type ChildNode,
  type ConditionContext,
  changes,
  childrenOf,
  conditionsOf,
  isOpen,
  maxCountOf,
  minCountOf,
  modifiersOf,
  nameOf,
  POINTS_COST_ID,
  pointsOf,
  withUnitSelections,
} from './conditionContext.ts'
import { withExchanges } from './exchanges.ts'
import {
  armyGate,
  contextWithPick,
  incompatibleUnitCondition,
  itemNamesById,
  type OptionContext,
  offerConditionsOf,
  targetIdsByLinkId,
} from './gates.ts'
import { unitCapOf } from './headings.ts'
import { itemName, itemWeapon, noteGrantedRules, priceOf } from './items.ts'
import {
  categoriesOf,
  gearWithoutOwnEntry,
  growsWithUnit,
  isCarried,
  type Kit,
  kitOf,
  type ModelPath,
  modelsOf,
  startingKit,
  subUnitsIn,
  wargear,
} from './kit.ts'
import { withSharedLimits } from './limits.ts'
import { correctedSpelling, exchangedItemIn, mentions } from './names.ts'
import { psychicWeaponGroups, withReclaimedWeapons } from './oathWeapons.ts'
import { createGroupOfEntries, groupsOf } from './options.ts'
import {
  groupsExchangingGear,
  isDeepEqual,
  withAddedExclusions,
  withFilteredExclusions,
  withRequiredGear,
} from './partners.ts'
import { characteristicsOf, profilesAndRulesOf } from './profiles.ts'
import {
  changesByPick,
  changesByTrait,
  promotionsOf,
  withModelKind,
  withPromotionOptions,
} from './promotions.ts'

const NUMBERS = ['Two', 'Three', 'Four', 'Five', 'Six']

/** Names several weapons of a kind as some sources do: "Two Phaeton autocannons". */
function withCountInName(weapon: HH3Weapon, count: number): HH3Weapon {
  const number = NUMBERS[count - 2]
  if (!number || NUMBERS.some((word) => weapon.name.startsWith(`${word} `))) return weapon
  return { ...weapon, name: `${number} ${weapon.name.replace(/s?$/, 's')}` }
}

/** Makes the limits of a choice count for the whole unit, not for each model. */
function once(group: HH3OptionGroup, way: ChildNode[]): HH3OptionGroup {
  if (way.some(growsWithUnit)) return group
  if (group.max !== undefined) return { unitMax: group.max, ...group }
  return { ...group, options: group.options.map((option) => ({ unitMax: option.max ?? 1, ...option })) }
}

/** Puts a model's options that are in no group into groups of their own. */
function looseGroup(
  ways: ChildNode[][],
  place: OptionContext,
  ofUnit: ReadonlySet<ChildNode[]>,
): HH3OptionGroup[] {
  const groups = new Map<string, HH3OptionGroup>()
  for (const way of ways) {
    for (const made of groupsOf([createGroupOfEntries([way.at(-1)!])], place)) {
      const group = ofUnit.has(way) ? once(made, way) : made
      const known = groups.get(group.name)
      const isNew = (name: string) => !known?.options.some((option) => option.name === name)
      if (known) known.options = [...known.options, ...group.options.filter(({ name }) => isNew(name))]
      else groups.set(group.name, group)
    }
  }
  return [...groups.values()]
}

function modelOf(
  place: OptionContext,
  { way }: ModelPath,
  unitWide: Kit | undefined,
  gear: HH3Weapon[] = [],
): HH3Model {
  const node = way.at(-1)!
  const kinds = new Set(categoriesOf(node, place))
  const max = maxCountOf(node, place.world)
  const own: OptionContext = {
    ...place,
    bearer: ` ${node.name ?? ''}`,
    called: new Map([...(place.called ?? []), ...itemNamesById(place.tree, node, place.world)]),
    isOneOfMany: max > 1,
    world: {
      ...place.world,
      model: kinds,
      taken: new Set([...place.world.taken, ...startingKit(place.tree, node, place)]),
    },
  }
  const parts = [kitOf(own, node), ...(unitWide ? [unitWide] : [])]
  const fixed = [
    ...parts
      .flatMap((part) => part.fixed)
      .filter((each) => isCarried(own, each))
      .map(({ way, count }) => ({
        ...withCountInName(wargear(way, own), count),
        ...incompatibleUnitCondition(way, own),
      })),
    ...gearWithoutOwnEntry(own, node),
    ...gear,
  ]
  const isTrait = (choice: ChildNode[]) => /^\[/.test(choice.at(-1)!.name ?? '')
  const ofUnit = new Set(
    max > 1
      ? [...(unitWide?.choices ?? []), ...(unitWide?.loose ?? []), ...parts[0]!.choices.filter(isTrait)]
      : [],
  )
  const groupsIn = (here: OptionContext): HH3OptionGroup[] =>
    [
      ...parts
        .flatMap((part) => part.choices)
        .flatMap((choice) =>
          groupsOf(choice, here).map((group) => (ofUnit.has(choice) ? once(group, choice) : group)),
        ),
      ...looseGroup(
        parts.flatMap((part) => part.loose),
        here,
        ofUnit,
      ),
    ].map(({ capFromPicks, ...group }) =>
      capFromPicks && (max > 1 || !group.requiresOption) ? { ...group, capFromPicks } : group,
    )
  // With ten models, some units can have a second leader.
  const isOneOfMany = maxCountOf(node, { ...place.world, size: 10 }) !== 1
  const groups = promotionsOf(own, node).reduce(
    (known, { kind, subType }) =>
      withPromotionOptions(known, groupsIn(withModelKind(own, kind)), { subType, isOneOfMany }),
    groupsIn(own),
  )
  // Whether the model has a second weapon of this name that it can exchange: on its other arm, for example.
  const isTwin = ({ name }: HH3Weapon) =>
    groups.some((group) => group.default === name && !group.legionGate && !group.oathGate)
  const arms = fixed.filter(isTwin).map((weapon) => ({
    name: weapon.name,
    max: 1,
    default: weapon.name,
    options: [{ name: weapon.name, weapon }],
  }))
  const carried = fixed.filter((weapon) => !isTwin(weapon))
  const shape = withSubTypes(characteristicsOf(place.tree, [node], own.world), [
    ...(node.categoryLinks ?? []).map(({ name = '' }) => name),
    ...parts.flatMap(({ fixed: carries }) =>
      carries.flatMap(({ way: item }) => categoriesGivenBy(item.at(-1)!, own)),
    ),
  ])
  const choices = [
    ...withReclaimedWeapons([...withExchanges(groups, carried), ...arms], carried, own),
    ...psychicWeaponGroups((shape.statline ?? shape.vehicle)?.Type ?? '', own),
  ]
  const min = minCountOf(node, place.world) || (unitWide ? 1 : 0)
  const points = pointsOf(node, withUnitSelections(place.world, node.id))
  const offered = groups.flatMap(({ options }) => options.map(({ name }) => name))
  const shapes = shapesWith(node, own, offered)
  const variants = variantsIn(shapes)
  const traits = parts.flatMap(({ choices }) => choices.filter(isTrait))
  const ofTraits = traits.flatMap((choice) => childrenOf(place.tree, choice.at(-1)!))
  const more = [...changesByTrait(ofTraits, own), ...changesByPick(own, offered)]
  const crews = shapes.flatMap(({ label, blocks }) => (blocks ? [{ label, blocks }] : []))
  return {
    name: correctedSpelling(nameOf(node, place.world)),
    ...(min && { min }),
    ...(Number.isFinite(max) && { max }),
    ...(points && { points }),
    ...shape,
    ...(variants.length && { variants }),
    ...(crews.length && { crews }),
    ...(more.length && { changes: more }),
    ...(carried.length && { fixedWeapons: carried }),
    ...(choices.length && {
      weaponGroups: withoutMetRequirements(
        withModelPrices(node, own, withRequiredGear(gunsOfArms(onceWithPick(choices))), max),
      ),
    }),
  }
}

/** The names of the categories that an item gives to its bearer. */
const categoriesGivenBy = (item: ChildNode, { tree, world }: OptionContext): string[] =>
  changes(item, 'category', world).map(({ value }) => tree.target(String(value))?.name ?? '')

/** Adds missing sub-types: a few models only have them as a category, or from a shield that they always carry. */
function withSubTypes(
  shape: ReturnType<typeof characteristicsOf>,
  categories: readonly string[],
): typeof shape {
  const { statline, vehicle } = shape
  const type = (statline ?? vehicle)?.Type
  const subTypes = categories.flatMap((name) => /^(\S+) (?:Model )?Sub-Type$/i.exec(name)?.[1] ?? [])
  const missing = subTypes.filter((subType) => type && !type.toLowerCase().includes(subType.toLowerCase()))
  if (!type || !missing.length) return shape
  const [kind, printed] = type.split(/ \(|\)/)
  const Type = `${kind} (${[...missing, ...(printed ? [printed] : [])].join(', ')})`
  return { ...shape, ...(statline ? { statline: { ...statline, Type } } : { vehicle: { ...vehicle, Type } }) }
}

/** Adds variants to the models: their characteristics after the whole unit has taken an upgrade that changes them. */
const withUpgrades = (
  place: OptionContext,
  found: ModelPath[],
  models: HH3Model[],
  upgrades: HH3Upgrade[],
): HH3Model[] =>
  models.map((model) => {
    const node = found
      .map(({ way }) => way.at(-1)!)
      .find((each) => correctedSpelling(nameOf(each, place.world)) === model.name)
    const names = upgrades.filter(({ fixed }) => !fixed).map(({ name }) => name)
    const variants = [...(model.variants ?? []), ...(node ? variantsIn(shapesWith(node, place, names)) : [])]
    return variants.length ? { ...model, variants } : model
  })

/**
 * Maps the name of each item to the ids that conditions use for it. Some items have several, since the sources contain
 * copies of them and links to them.
 */
function namedIds({ tree, world }: OptionContext, asked: readonly string[]): ReadonlyMap<string, string[]> {
  const named = new Map<string, string[]>()
  for (const id of new Set(asked)) {
    const pick = tree.target(id) ?? tree.target(targetIdsByLinkId(tree).get(id))
    const label = pick && correctedSpelling(nameOf(pick, world)).replace(/\.$/, '')
    if (label) named.set(label, [...(named.get(label) ?? []), id])
  }
  return named
}

/** If an option makes the model itself more expensive, that is added to the option's price. */
function withModelPrices(
  node: Node,
  place: OptionContext,
  groups: HH3OptionGroup[],
  max: number,
): HH3OptionGroup[] {
  const had = withUnitSelections(place.world, node.id)
  const asked = modifiersOf(node)
    .filter(({ modifier }) => modifier.field === POINTS_COST_ID)
    .flatMap(({ holders }) => holders.flatMap(conditionsOf))
    .map(({ childId }) => childId)
  const more = new Map(
    [...namedIds(place, asked)].map(([label, ids]) => [
      label,
      pointsOf(node, withUnitSelections(had, ...ids)) - pointsOf(node, had),
    ]),
  )
  return groups.map((group) => ({
    ...group,
    options: group.options.map((option) => {
      const extra = more.get(option.name)
      if (!extra || option.name === group.default) return option
      return { ...option, points: (option.points ?? 0) + extra, ...(max > 1 && { perModel: true as const }) }
    }),
  }))
}

/** The model's characteristics with each option that changes them: a jump pack, another mount, a better crew. */
function shapesWith(node: Node, place: OptionContext, offered: readonly string[]) {
  const { tree, world } = place
  const printed = JSON.stringify(characteristicsOf(tree, [node], world))
  const asked = profilesAndRulesOf(tree, node)
    .flatMap((info) => modifiersOf(info).flatMap(({ holders }) => holders.flatMap(conditionsOf)))
    .filter(({ field }) => field === 'selections')
    // If a condition checks a category that the unit gains with an option, such as the trait of a Magos, replace the
    // category's id with the option's.
    .map(({ childId }) => place.kinds?.get(childId) ?? childId)
  return [...namedIds(place, asked)].flatMap(([label, ids]) => {
    if (!offered.includes(label)) return []
    if (ids.some((id) => world.taken.has(id))) return []
    const had = ids.reduce((known, id) => contextWithPick(place, known, id), world)
    const shape = characteristicsOf(tree, [node], had)
    return JSON.stringify(shape) === printed ? [] : [{ label, ...shape }]
  })
}

const variantsIn = (shapes: ReturnType<typeof shapesWith>): NonNullable<HH3Model['variants']> =>
  shapes.flatMap(({ label, statline }) => (statline ? [{ label, statline }] : []))

/** Allows as many guns as fists: each arm can have a fist with a gun in it. */
const gunsOfArms = (groups: readonly HH3OptionGroup[]): HH3OptionGroup[] =>
  groups.map((group) => {
    const { default: usual, requiresOption: fist = '' } = group
    const arms = groups.filter(({ options }) => options.some(({ name }) => name === fist)).length
    return usual !== undefined && arms > 1 ? { ...group, max: arms, capFromPicks: { [fist]: 1 } } : group
  })

/**
 * Merges groups with a `requiresOption` that only differ in `zeroedBy`. Keeps the names that are in every `zeroedBy`.
 */
const onceWithPick = (groups: readonly HH3OptionGroup[]): HH3OptionGroup[] =>
  groups.flatMap((group) => {
    const unclosed = (each: HH3OptionGroup) => withFilteredExclusions(each, () => false)
    const alike = groups.filter((other) => isDeepEqual(unclosed(other), unclosed(group)))
    if (!group.requiresOption || alike.length === 1) return [group]
    const closesAll = (name: string) => alike.every(({ zeroedBy }) => zeroedBy?.includes(name))
    return alike[0] === group ? [withFilteredExclusions(group, closesAll)] : []
  })

/** Drops the requirement of a group if the required option is another group's default: the model starts with it. */
function withoutMetRequirements(groups: HH3OptionGroup[]): HH3OptionGroup[] {
  const given = new Set(groups.map((group) => group.default))
  return groups.map(({ requiresOption, capFromPicks, ...group }) => {
    const caps = capFromPicks && { capFromPicks }
    if (!requiresOption) return { ...group, ...caps }
    const name = group.name.replace(` (${requiresOption})`, '')
    const isMain = (other: HH3OptionGroup) =>
      other.name.replace(/:$/, '') === name && isDeepEqual(other.options, group.options)
    if (!given.has(requiresOption) || groups.some(isMain)) return { ...group, requiresOption, ...caps }
    return withAddedExclusions(
      { ...group, name: `${name}:` },
      groupsExchangingGear({ kept: [requiresOption], others: [] }, groups),
    )
  })
}

interface ModelsWithPools {
  models: HH3Model[]
  pools: HH3ModelPool[]
}

/** The smallest unit size at which the model is allowed, such as five. Undefined if the size doesn't matter. */
function sizeFor(node: ChildNode, world: ConditionContext): number | undefined {
  if (isOpen(node, world)) return undefined
  return Array.from({ length: 20 }, (_, place) => place + 1).find((size) => isOpen(node, { ...world, size }))
}

/** How many of a model the unit can have as it grows. */
function growthOf(node: ChildNode, world: ConditionContext): HH3SizeCap | undefined {
  const model = correctedSpelling(nameOf(node, world))
  const per = unitCapOf(node, world)?.per
  if (per) return { model, every: per }
  const from = sizeFor(node, world)
  if (from) return { model, atLeast: from }
  // The model's usual maximum. Some units can have one more of this model, such as a second leader, once they contain
  // ten models.
  const base = maxCountOf(node, world)
  return base && maxCountOf(node, { ...world, size: 10 }) > base ? { model, base, atLeast: 10 } : undefined
}

/** The models of a unit, with the limits that several kinds of models share. */
function modelsWithPools(
  place: OptionContext,
  found: ModelPath[],
  kitFor: (model: Node) => Kit | undefined,
  gear: HH3Weapon[],
): ModelsWithPools {
  const { world } = place
  const nodes = found.map(({ way }) => way.at(-1)!)
  const growths = new Map(nodes.map((node) => [node.id, growthOf(node, world)]))
  const there = found.filter(({ way }) => isOpen(way.at(-1)!, world) || growths.get(way.at(-1)!.id))
  const pools = new Map<string, HH3ModelPool>()
  const models = there.map((each): HH3Model => {
    const node = each.way.at(-1)!
    const growth = growths.get(node.id)
    const model = modelOf(place, each, kitFor(node), gear)
    if (growth) {
      const { base = 0, atLeast, every = 20 } = growth
      return { ...model, max: atLeast ? base + 1 : Math.max(1, Math.floor(20 / every)) }
    }
    if (each.pool) {
      const known = pools.get(each.pool.id) ?? poolOf(place, each.pool, found)
      pools.set(each.pool.id, { ...known, models: [...known.models, model.name] })
      // The minimum is for all models of the pool together.
      const { min: _, ...rest } = model
      const max = model.max ?? known.max ?? mostOfPartner(place, known, nodes)
      return { ...rest, ...(max !== undefined && { max }) }
    }
    // Other models that lower this model's minimum or maximum, and so share one limit with it: "at least ten, one less
    // for a sergeant" means ten together.
    const partners = there.filter(({ way }) => {
      const other = way.at(-1)!
      const beside = withUnitSelections(world, other.id)
      return (
        other !== node &&
        (minCountOf(node, beside) < minCountOf(node, world) ||
          maxCountOf(node, beside) < maxCountOf(node, world))
      )
    })
    const names = partners.map(({ way }) => correctedSpelling(nameOf(way.at(-1)!, world)))
    const sizeCaps = [...growths.values()].filter((cap) => cap !== undefined)
    const isLead = (model.max ?? 0) > 1 && sizeCaps.length
    if (!names.length && !isLead) return model
    const { min = 0, max } = model
    const leaders = sizeCaps.reduce((sum, { base = 0 }) => sum + base, 0)
    pools.set(node.id, {
      models: [...new Set([model.name, ...names, ...sizeCaps.map((cap) => cap.model)])],
      ...(min && { min: min + leaders }),
      ...((names.length || leaders) && max !== undefined && { max: max + leaders }),
      ...(sizeCaps.length && { sizeCaps }),
    })
    const lowest = Math.min(
      min,
      ...partners.map(({ way }) => minCountOf(node, withUnitSelections(world, way.at(-1)!.id))),
    )
    return { ...model, min: lowest }
  })
  return { models, pools: [...pools.values()].filter((pool) => pool.models.length > 1 || pool.perModelOf) }
}

/** The limits of a group of models: fixed numbers, or one for each model of another kind. */
function poolOf(place: OptionContext, group: ChildNode, found: ModelPath[]): HH3ModelPool {
  const [min, max] = [minCountOf(group, place.world), maxCountOf(group, place.world)]
  const growth = (group.constraints ?? [])
    .filter(({ type }) => type === 'max')
    .flatMap(({ id }) => changes(group, id, place.world))
    .flatMap(({ repeats = [] }) => repeats)
  const partner = found
    .find(({ way }) => growth.some(({ childId }) => childId === way.at(-1)!.id))
    ?.way.at(-1)
  if (partner) return { models: [], perModelOf: correctedSpelling(nameOf(partner, place.world)) }
  const needed = min || (group.defaultSelectionEntryId ? 1 : 0)
  return { models: [], ...(needed && { min: needed }), ...(Number.isFinite(max) && { max }) }
}

/** For models limited to one for each model of another kind, returns the maximum of that other kind. */
function mostOfPartner(
  { world }: OptionContext,
  { perModelOf }: HH3ModelPool,
  nodes: ChildNode[],
): number | undefined {
  const partner = nodes.find((node) => correctedSpelling(nameOf(node, world)) === perModelOf)
  const max = partner && maxCountOf(partner, world)
  return max !== undefined && Number.isFinite(max) ? max : undefined
}

/** The price of an upgrade that has none itself, but makes one kind of model more expensive. */
function priceByModels({ id }: Node, { world }: OptionContext, found: ModelPath[]): Partial<HH3Upgrade> {
  const taken = withUnitSelections(world, id)
  for (const model of found.map(({ way }) => way.at(-1)!)) {
    const points = pointsOf(model, taken) - pointsOf(model, world)
    if (points > 0) return { points, perModel: true, perModelOf: correctedSpelling(nameOf(model, world)) }
  }
  return {}
}

function upgradesOf(place: OptionContext, kit: Kit, found: ModelPath[], gear: HH3Weapon[]): HH3Upgrade[] {
  const groups = withRequiredGear(kit.choices.flatMap((way) => groupsOf(way, place)))
  const fixed = [
    ...kit.fixed.filter((each) => isCarried(place, each)).map(({ way }) => wargear(way, place)),
    ...gear,
  ].map((weapon): HH3Upgrade => ({ name: weapon.name, fixed: true, weapon }))
  const loose = kit.loose.flatMap((way): HH3Upgrade[] => {
    const gated = offerConditionsOf(way, place)
    if (!gated) return []
    const { requires: _, zeroedBy: __, goesWith: ___, under, ...gates } = gated
    const name = itemName(way, place)
    const weapon = itemWeapon(way, name, place)
    noteGrantedRules(way, name, place)
    const own = priceOf(way, place)
    const price = own.points ? own : priceByModels(way.at(-1)!, place, found)
    const isOnce = way.at(-1)!.constraints?.some(({ type, scope }) => type === 'max' && scope === 'force')
    const limit = isOnce && { oncePerDetachment: true as const }
    return [{ name, ...price, ...limit, ...gates, ...armyGate(under), ...(weapon && { weapon }) }]
  })
  return [...fixed, ...loose, ...groups.map((group) => ({ name: group.name, group }))]
}

/**
 * Limits items that need another one: a kind of model can have as many bayonets as it has bolters, whatever the other
 * models of the unit carry.
 */
function oneForEach(models: readonly HH3Model[]): HH3Model[] {
  const offers = ({ weaponGroups = [] }: HH3Model, need: string) =>
    weaponGroups.some(
      ({ unitMax, options }) => !unitMax && options.some((option) => option.name === need && !option.unitMax),
    )
  return models.map((model) => {
    const isOneOfSeveral = (need: string) =>
      model.max !== 1 || models.some((other) => other !== model && offers(other, need))
    const capOf = ({ requiresOption: need, capFromPicks, max = 1 }: HH3OptionGroup) => {
      if (!capFromPicks)
        return need && offers(model, need) && isOneOfSeveral(need) ? { [need]: max } : undefined
      const own = Object.entries(capFromPicks).filter(([name]) => offers(model, name))
      return own.length ? Object.fromEntries(own) : capFromPicks
    }
    const groups = model.weaponGroups?.map((group) => {
      const capFromPicks = capOf(group)
      return capFromPicks ? { ...group, capFromPicks } : group
    })
    return groups ? { ...model, weaponGroups: groups } : model
  })
}

export function unitOrSubUnitOf(place: OptionContext, node: Node): HH3UnitOrSubUnit {
  const found = modelsOf(place.tree, node)
  const kit = kitOf(place, node)
  const alone = found.length === 1
  // For "any model may replace its volkite cavitor", the choice belongs to each model.
  const ofEach = kit.choices.filter(
    (way) => way.some(growsWithUnit) && /^any model\b/i.test(way.at(-1)!.name ?? ''),
  )
  // The choices whose titles name this kind of model: "up to two Paladins may have their sword exchanged" belongs to
  // the Paladins, not to the whole unit.
  const ofKind = (model: Node) =>
    kit.choices.filter((way) => mentions(exchangedItemIn(way.at(-1)!.name ?? ''), `${model.name}s`))
  const ofModels = found.flatMap(({ way }) => ofKind(way.at(-1)!))
  const ofAll = {
    ...kit,
    choices: kit.choices.filter((way) => !ofEach.includes(way) && !ofModels.includes(way)),
  }
  const kitFor = (model: Node): Kit | undefined => {
    const choices = [...ofEach, ...ofKind(model)]
    return alone ? kit : choices.length ? { fixed: [], loose: [], choices } : undefined
  }
  const gear = found.length ? gearWithoutOwnEntry(place, node) : []
  const { models, pools } = modelsWithPools(place, found, kitFor, alone ? gear : [])
  const upgrades = alone ? [] : upgradesOf(place, ofAll, found, gear)
  const points = pointsOf(node, place.world)
  const subUnits = subUnitsIn(place, node).map((child) => subUnitOf(place, child))
  return {
    name: correctedSpelling(nameOf(node, place.world)),
    ...(points && { points }),
    models: withUpgrades(place, found, withSharedLimits(oneForEach(models)), upgrades),
    ...(pools.length && { modelPools: pools }),
    ...(subUnits.length && { subUnits }),
    ...(upgrades.length && { upgrades }),
  }
}

/** Puts a unit's gun on its carriage: the model that has no weapons yet. */
function withGunOnCarriage(body: HH3UnitOrSubUnit): HH3UnitOrSubUnit {
  const guns = (body.upgrades ?? []).flatMap(
    ({ group }) => group?.options.find(({ name }) => name === group.default)?.weapon ?? [],
  )
  const carriage = body.models.find(({ fixedWeapons, weaponGroups }) => !fixedWeapons && !weaponGroups)
  if (!guns.length || !carriage) return body
  const models = body.models.map((model) => (model === carriage ? { ...model, fixedWeapons: guns } : model))
  return { ...body, models }
}

function subUnitOf(place: OptionContext, node: ChildNode): HH3SubUnit {
  const [min, max] = [minCountOf(node, place.world), maxCountOf(node, place.world)]
  const cap = unitCapOf(node, place.world)
  const top = Math.min(max, cap?.max ?? Number.POSITIVE_INFINITY)
  return {
    ...withGunOnCarriage(unitOrSubUnitOf(place, node)),
    ...(min && { min }),
    ...(Number.isFinite(top) && { max: top }),
  }
}
