import { memoize, memoizePair } from '@/basics/memoize'
import { HH3_ALLEGIANCES, type HH3ConditionalRule, type HH3OfferConditions } from '@/hh3/data/records'
import type { Node } from '../source/catalogue.ts'
import type { CatalogueTree } from '../source/tree.ts'
import type { ArmyIds } from './armies.ts'
import { SUB_FACTIONS } from './choices.ts'
import {
  type ChildNode,
  type ConditionContext,
  childrenOf,
  conditionsOf,
  isOpen,
  modifiersOf,
  nameOf,
  withArmySelections,
  withUnitSelections,
} from './conditionContext.ts'
import type { ListId } from './lists.ts'
import { correctedSpelling } from './names.ts'

/** Everything needed to read a unit's options from the catalogue. */
export interface OptionContext {
  tree: CatalogueTree
  world: ConditionContext
  home: ListId
  /** The army lists that can field the unit. */
  lists: readonly ListId[]
  armies: ArmyIds
  /** Names of prime advantages. The sources list them among the options, but the app doesn't. */
  advantages: ReadonlySet<string>
  /** The model whose options are being read. */
  bearer?: string
  /** Whether the unit can have several models like `bearer`, each with its own choice of options. */
  isOneOfMany?: boolean
  /** Item names by id, as the model's own groups call them: "Two Sponson Mounted heavy bolters", for example. */
  called?: ReadonlyMap<string, readonly string[]>
  /** Ids of the categories that the unit gains with an option, each with the id of that option. */
  kinds?: ReadonlyMap<string, string>
  tell: (problem: string) => void
  /** Called for rules that only an option gives to the unit. */
  learn: (rule: HH3ConditionalRule) => void
}

/** Choices that the catalogue lists with a unit. In the app, they belong to the army, an oath or the slot. */
const BOOKKEEPING =
  /^(?:.* Prime Benefits|Prime Unit|Mutable Tactics|Oath\(s\) of Moment|Shattered Legion Armoury Selection|High Command Detachment Choice|Provenance|Cult Arcana|Arcana Benefice:|Weapons of Desperation|New Entry)$/

export const isDecidedOutsideUnit = (node: Node): boolean => BOOKKEEPING.test((node.name ?? '').trim())

export const open = (way: ChildNode[], world: ConditionContext) => way.every((node) => isOpen(node, world))

export const contextInArmyList = (place: OptionContext, list: ListId, ...army: string[]): ConditionContext =>
  withArmySelections({ ...place.world, list: place.armies.catalogue(list) }, ...army)

/**
 * A `ConditionContext` in which the item is available, to read its name and price. For most items, this is the context
 * of the unit's own list.
 */
export const contextWhereAvailable = memoizePair(
  (way: ChildNode[], place: OptionContext): ConditionContext | undefined => {
    const { armies, world, lists } = place
    if (open(way, world)) return world
    const worlds = [
      ...lists.map((list) => contextInArmyList(place, list)),
      ...armies.armouries.map(([, ids]) => contextInArmyList(place, 'blackshields', ...ids)),
      ...armies.causes.map((cause) => withArmySelections(world, cause)),
      ...requiredPicks(way, place).map((id) => contextWithPick(place, world, id)),
      ...armies.provenances.map((id) => withArmySelections(world, id)),
      ...lists.flatMap((list) => armies.causes.map((cause) => contextInArmyList(place, list, cause))),
      ...lists.flatMap((list) => armies.companions.map(([, ids]) => contextInArmyList(place, list, ...ids))),
      ...armies.households.map(([, ids]) => contextInArmyList(place, place.home, ...ids)),
      contextWithoutSelections(checkedStartingItems(way, place), world),
    ]
    return worlds.find((each) => open(way, each))
  },
)

export const contextWithoutSelections = (
  ids: readonly string[],
  world: ConditionContext,
): ConditionContext => ({
  ...world,
  taken: new Set([...world.taken].filter((id) => !ids.includes(id))),
})

/**
 * Ids of the model's starting items on which the option depends. For example, a model can't take a jetbike's gun while
 * it still has a different bike.
 */
const checkedStartingItems = (way: ChildNode[], place: OptionContext): string[] =>
  requiredPicks(way, place).filter((id) => place.world.taken.has(id))

/**
 * The `ConditionContext` after the unit has picked an option, including the categories that it gains with that option.
 */
export function contextWithPick(place: OptionContext, world: ConditionContext, id: string): ConditionContext {
  const gained = [...(place.kinds ?? [])].filter(([, pick]) => pick === id).map(([kind]) => kind)
  const taken = withUnitSelections(world, id)
  if (!gained.length) return taken
  return {
    ...taken,
    unit: new Set([...world.unit, ...gained]),
    within: new Set([...world.within, ...gained]),
  }
}

/** Ids of other picks of the unit that can make the item available or unavailable. */
export function requiredPicks(way: ChildNode[], { world, tree, kinds }: OptionContext): string[] {
  const ids = way.flatMap((node) => {
    const bounds = new Set((node.constraints ?? []).map(({ id }) => id))
    return modifiersOf(node)
      .filter(({ modifier }) => modifier.field === 'hidden' || bounds.has(modifier.field))
      .flatMap(({ holders, modifier }) => [...holders.flatMap(conditionsOf), ...(modifier.repeats ?? [])])
      .filter(({ field, scope }) => field === 'selections' && !ARMY_WIDE_SCOPES.has(scope))
      .flatMap(({ childId, type }) => (/instanceOf/i.test(type) ? (kinds?.get(childId) ?? []) : childId))
  })
  return [...new Set(ids)].filter(
    (id) => id !== 'model' && !world.within.has(id) && upgradesWithId(tree, id).length > 0,
  )
}

/**
 * Groups from which the model must pick something first, such as a blade before a shield. Conditions on the whole unit
 * don't count: their groups contain the item itself.
 */
const requiredGroups = (way: ChildNode[], { tree }: OptionContext): Node[] =>
  modifiersOf(way.at(-1)!)
    .filter(({ modifier }) => modifier.field === 'hidden')
    .flatMap(({ holders }) => holders.flatMap(conditionsOf))
    .filter(
      ({ field, scope, type }) =>
        field === 'selections' &&
        !ARMY_WIDE_SCOPES.has(scope) &&
        scope !== 'unit' &&
        !/instanceOf/i.test(type),
    )
    .flatMap(({ childId }) => tree.target(childId) ?? [])
    .filter((node) => !node.type)

/** Items that the whole unit must carry before its sergeant can exchange his own. */
const requiredSquadItems = (way: ChildNode[]): string[] =>
  modifiersOf(way.at(-1)!)
    .filter(({ modifier }) => modifier.field === 'hidden')
    .flatMap(({ modifier }) => modifier.conditions ?? [])
    .filter(({ type, field, scope }) => type === 'atLeast' && field === 'selections' && scope === 'unit')
    .map(({ childId }) => childId)

/** The upgrades to which a condition's id refers, directly or through a link to an upgrade or a group. */
export function upgradesWithId(tree: CatalogueTree, id: string): Node[] {
  const node = tree.target(id)
  const linked = node ? undefined : tree.target(targetIdsByLinkId(tree).get(id))
  const each = (node ?? linked)?.type === undefined && linked ? childrenOf(tree, linked) : [node ?? linked]
  return each.flatMap((asked) => (asked?.type === 'upgrade' ? asked : []))
}

/** The target of each link in the sources, by the link's id. */
export const targetIdsByLinkId = memoize((tree: CatalogueTree): ReadonlyMap<string, string> => {
  const targets = new Map<string, string>()
  const walk = (node: unknown): void => {
    if (typeof node !== 'object' || node === null) return
    const { id, targetId } = node as Partial<Node>
    if (id && targetId && !targets.has(id)) targets.set(id, targetId)
    Object.values(node).forEach(walk)
  }
  for (const { files } of tree.editions) for (const root of files.values()) walk(root)
  return targets
})

const ARMY_WIDE_SCOPES = new Set(['roster', 'force', 'primary-catalogue'])

export interface ItemOfferConditions extends HH3OfferConditions {
  zeroedBy?: string[]
  /** Options of which one has to be picked first. */
  requires?: string[]
  /** The provenance or allegiance that the army must have. */
  under?: string
  /** Another unit that the army must have. */
  armyRequires?: string
  goesWith?: RequiredGear
  /** The model must have something from this list: a combat shield, for example, requires a blade. */
  besideAny?: { list: string; names: string[] }
}

/**
 * The gear that an option requires: starting items that the model keeps, or others that meet the requirement as well. A
 * bayonet, for example, requires any kind of bolter.
 */
export interface RequiredGear {
  kept: string[]
  others: string[]
}

export const ownName = (node: Node, world: ConditionContext): string =>
  correctedSpelling(nameOf(node, world)).replace(/\s*\(default\)$|[:.]$/i, '')

/** The names that items have in a model's groups, by the items' ids. */
export function itemNamesById(
  tree: CatalogueTree,
  node: Node,
  world: ConditionContext,
): ReadonlyMap<string, readonly string[]> {
  const names = new Map<string, string[]>()
  const walk = (holder: Node): void => {
    for (const child of childrenOf(tree, holder)) {
      if (isDecidedOutsideUnit(child)) continue
      if (child.group) walk(child)
      else names.set(child.id, [...new Set([...(names.get(child.id) ?? []), ownName(child, world)])])
    }
  }
  walk(node)
  return names
}

const PROVENANCES = new Set(SUB_FACTIONS.flatMap(({ options }) => options.map(({ name }) => name)))

/** The condition in the app's format for an army's allegiance or provenance. */
export function armyGate(army: string | undefined): HH3OfferConditions {
  const cause = HH3_ALLEGIANCES.find((side) => side === army?.toLowerCase())
  if (cause) return { allegianceGate: cause }
  return army && PROVENANCES.has(army) ? { subFactionGate: army } : {}
}

/** The allegiance that an army must have for the item, if it matters. */
function allegianceGateFor(
  way: ChildNode[],
  world: ConditionContext,
  { armies, tree }: OptionContext,
): HH3OfferConditions {
  const closers = armies.causes.filter((id) => !open(way, withArmySelections(world, id)))
  const closed = new Set(closers.map((id) => tree.target(id)?.name?.toLowerCase()))
  const left = HH3_ALLEGIANCES.filter((side) => !closed.has(side))
  return left.length === 1 ? { allegianceGate: left[0]! } : {}
}

/** The armies that can have the item. `held`: ids of an allegiance or another unit that the army also has. */
function legionsWith(
  way: ChildNode[],
  place: OptionContext,
  ...held: string[]
): HH3OfferConditions | undefined {
  const { armies, lists } = place
  const legions = lists.filter((list) => open(way, contextInArmyList(place, list, ...held)))
  const panoply = armies.panoplies.filter(([, ids]) =>
    open(way, contextInArmyList(place, 'blackshields', ...ids, ...held)),
  )
  const isOfWarbands = panoply.length > 0 && !legions.includes('blackshields')
  const survivors = armies.shattered.filter(([, ids]) =>
    open(way, withUnitSelections(contextInArmyList(place, 'shattered-legions', ...ids, ...held), ...ids)),
  )
  const isOfSurvivors =
    survivors.length > 0 && !legions.includes('shattered-legions') && lists.includes('shattered-legions')
  if (isOfSurvivors) legions.push('shattered-legions')
  if (!legions.length) return undefined
  const idsOf = (armouries: typeof panoply) => armouries.map(([list]) => list)
  if (isOfSurvivors && !panoply.length)
    return { legionGate: legions, panoplyGate: idsOf(survivors), survivorsOnly: true }
  return { legionGate: legions, ...(isOfWarbands && { panoplyGate: idsOf(panoply) }) }
}

/** A unit in the same army that makes the item unavailable. */
export function incompatibleUnitCondition(
  way: ChildNode[],
  { armies, world }: OptionContext,
  opened = world,
): HH3OfferConditions {
  const closes = (ids: string[]) => open(way, opened) && !open(way, withArmySelections(opened, ...ids))
  const rival = armies.companions.find(([, ids]) => closes(ids))
  return rival ? { notBeside: rival[0] } : {}
}

/** Which armies can have the item, and what makes it unavailable. Undefined if nobody can have it. */
export function offerConditionsOf(way: ChildNode[], place: OptionContext): ItemOfferConditions | undefined {
  const { armies, world, lists, tree } = place
  const gated: ItemOfferConditions = {}
  const everywhere = lists.filter((list) => open(way, contextInArmyList(place, list)))
  const here = open(way, world)
  const asked = requiredPicks(way, place)
  const nameOfCause = (id: string) => correctedSpelling(nameOf(tree.target(id)!, world))
  const namesOfPick = (id: string) =>
    upgradesWithId(tree, id).flatMap(
      (node) => place.called?.get(node.id) ?? [correctedSpelling(nameOf(node, world))],
    )
  if (everywhere.length < lists.length && lists.length > 1) {
    const legions = legionsWith(way, place)
    const ofWarbands = lists.includes('blackshields') ? armies.armouries : []
    const armoury = ofWarbands.find(([, ids]) => open(way, contextInArmyList(place, 'blackshields', ...ids)))
    if (legions) Object.assign(gated, legions)
    else if (armoury) {
      gated.legionGate = ['blackshields']
      gated.oathGate = armoury[0]
    }
  }
  const reached = Boolean(everywhere.length || here || gated.legionGate)
  let opened = here ? world : contextInArmyList(place, everywhere[0] ?? place.home)
  if (!reached) {
    const openers = asked.filter((id) => open(way, contextWithPick(place, world, id)))
    const army = [...armies.provenances, ...armies.causes].find((id) =>
      open(way, withArmySelections(world, id)),
    )
    const sworn = armies.causes
      .map((id) => ({ id, legions: legionsWith(way, place, id) }))
      .find(({ legions }) => legions)
    const company = armies.companions
      .map(([unit, ids]) => ({ unit, legions: legionsWith(way, place, ...ids) }))
      .find(({ legions }) => legions)
    const household = armies.households.find(([, ids]) =>
      open(way, contextInArmyList(place, place.home, ...ids)),
    )
    const armed = requiredSquadItems(way)
      .map((id) => ({
        id,
        legions: legionsWith(way, { ...place, world: contextWithPick(place, world, id) }),
      }))
      .find(({ legions }) => legions)
    const closers = checkedStartingItems(way, place)
    const beside = [...armies.provenances, ...armies.causes]
      .map((id) => ({
        id,
        picks: asked.filter((pick) => open(way, contextWithPick(place, withArmySelections(world, id), pick))),
      }))
      .find(({ picks }) => picks.length)
    if (openers.length) gated.requires = [...new Set(openers.flatMap(namesOfPick))]
    else if (army) {
      gated.under = nameOfCause(army)
      opened = withArmySelections(world, army)
    } else if (sworn) Object.assign(gated, { under: nameOfCause(sworn.id), ...sworn.legions })
    else if (company) {
      const isForAll = company.legions!.legionGate!.length === lists.length
      Object.assign(gated, { armyRequires: company.unit, ...(!isForAll && company.legions) })
    } else if (household) {
      // Limit the item to armies of knights: those who serve in other armies can't have it.
      const [paradigm, ids] = household
      Object.assign(gated, { legionGate: [place.home], ...armyGate(paradigm) })
      opened = contextInArmyList(place, place.home, ...ids)
    } else if (beside) {
      gated.under = nameOfCause(beside.id)
      gated.requires = [...new Set(beside.picks.flatMap(namesOfPick))]
    } else if (armed) Object.assign(gated, { requires: namesOfPick(armed.id), ...armed.legions })
    else if (open(way, contextWithoutSelections(closers, world)))
      gated.zeroedBy = [...new Set(closers.flatMap(namesOfPick))]
    else {
      const list = requiredGroups(way, place).find(({ id }) => open(way, contextWithPick(place, world, id)))
      if (!list) return undefined
      const names = [...itemNamesById(tree, list, world).values()].flat()
      gated.besideAny = { list: correctedSpelling(nameOf(list, world)), names: [...new Set(names)] }
    }
  }
  if (open(way, opened)) {
    Object.assign(gated, allegianceGateFor(way, opened, place), incompatibleUnitCondition(way, place, opened))
    const closers = asked.filter(
      (id) => !world.taken.has(id) && !open(way, contextWithPick(place, opened, id)),
    )
    if (closers.length) gated.zeroedBy = [...new Set(closers.flatMap(namesOfPick))]
    const kept = checkedStartingItems(way, place).filter(
      (id) => !open(way, contextWithoutSelections([id], opened)),
    )
    const others = asked.filter(
      (id) =>
        !world.taken.has(id) && open(way, contextWithPick(place, contextWithoutSelections(kept, opened), id)),
    )
    const names = (ids: string[]) => [...new Set(ids.flatMap(namesOfPick))]
    if (kept.length) gated.goesWith = { kept: names(kept), others: names(others) }
  }
  return gated
}
