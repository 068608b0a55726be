import type { Node } from '../source/catalogue.ts'
import {
  type ChildNode,
  type ConditionContext,
  changes,
  childrenOf,
  maxCountOf,
  minCountOf,
  modifiedAmount,
  withUnitSelections,
} from './conditionContext.ts'
import {
  contextWithoutSelections,
  contextWithPick,
  isDecidedOutsideUnit,
  type OptionContext,
  offerConditionsOf,
  requiredPicks,
} from './gates.ts'
import { itemName } from './items.ts'

export interface UnitCap {
  max?: number
  per?: number
  perAdd?: number
}

/** The limit for the whole unit: "one in five" becomes `{ per: 5 }`, and "two in five" `{ per: 5, perAdd: 2 }`. */
export function unitCapOf(node: Node, world: ConditionContext): UnitCap | undefined {
  const caps = (node.constraints ?? []).filter(
    ({ type, field, scope }) =>
      type === 'max' && field === 'selections' && (/^unit(?:-self)?$/.test(scope) || world.unit.has(scope)),
  )
  for (const { id, value } of caps) {
    const steps = changes(node, id, world)
    const growth = steps.find(({ repeats, type }) => type === 'increment' && repeats?.length)
    const base = Number(value)
    if (growth) {
      const [repeat] = growth.repeats!
      const perAdd = Number(growth.value) * (repeat!.repeats ?? 1)
      return { per: repeat!.value, ...(perAdd > 1 && { perAdd }) }
    }
    // Convert a limit that is higher for ten models into a ratio: two in a unit of ten means one for every five models.
    const ofTen = modifiedAmount(node, id, base, { ...world, size: 10 })
    if (base > 0 && ofTen > base) return { per: 10 / ofTen }
    if (base >= 0) return { max: base }
  }
  return undefined
}

/** The context as if nothing had been picked from the choice, not even what the model starts with. */
export function withNothingPicked(choice: ChildNode, place: OptionContext): OptionContext {
  const inside = (node: Node): string[] =>
    childrenOf(place.tree, node).flatMap((child) => [child.id, child.linkId ?? [], inside(child)].flat())
  const { taken } = place.world
  return taken.size ? { ...place, world: contextWithoutSelections(inside(choice), place.world) } : place
}

/** Some choices only allow a second pick after the first. The returned context allows both. */
export function withFullChoiceLimit(choice: ChildNode, place: OptionContext): OptionContext {
  const groups = childrenOf(place.tree, choice).flatMap(({ group, id }) => (group ? id : []))
  const world = withUnitSelections(place.world, ...groups)
  return maxCountOf(choice, world) > maxCountOf(choice, place.world) ? { ...place, world } : place
}

/** The groups that a heading merely sums up, such as "two of these" over two groups with one choice each. */
function summedUp(group: ChildNode, place: OptionContext): ChildNode[] {
  const { tree, world } = place
  const children = childrenOf(tree, group)
  const complete = children.filter((child) => child.group && minCountOf(child, world))
  // Return nothing, so that `groupsUnderHeading` uses `listForAll`.
  if (complete.length === 1 && listForAll(group, place).length) return []
  if (complete.length > 1 || (complete.length && children.every((child) => child.group))) return complete
  // Groups such as "exchange its pistol for" and "exchange its blade for", under "One of them may".
  const exchanges = children.filter((child) => child.group && /^exchange\b/i.test(child.name ?? ''))
  if (exchanges.length > 1 && exchanges.length === children.length) return exchanges
  const single = children.filter((child) => child.group && maxCountOf(child, world) === 1)
  return single.length > 1 && single.length === maxCountOf(group, world) ? single : []
}

/** The group from which all picks under a heading must come, if there is one. */
const listForAll = (group: ChildNode, { tree, world }: OptionContext): ChildNode[] =>
  childrenOf(tree, group).filter(
    (child) =>
      child.group && minCountOf(child, world) > 1 && minCountOf(child, world) === maxCountOf(group, world),
  )

/** The groups from which the items under a heading are picked. */
export function groupsUnderHeading(group: ChildNode, place: OptionContext): ChildNode[] {
  const parts = summedUp(group, place)
  return parts.length ? parts : listForAll(group, place)
}

/**
 * Names of items that a model can take instead of picking from the groups under the same heading, such as a pair of
 * lightning claws instead of a blade and a pistol.
 */
export function itemsReplacingAll(way: ChildNode[], place: OptionContext): string[] {
  const heading = way.at(-2)
  const held = heading?.group
    ? groupsUnderHeading(heading, place).reduce((sum, part) => sum + maxCountOf(part, place.world), 0)
    : 0
  if (!heading || maxCountOf(heading, place.world) > held) return []
  return childrenOf(place.tree, heading)
    .filter((child) => !child.group && !isDecidedOutsideUnit(child))
    .map((child) => [...way.slice(0, -1), child])
    .filter((pair) => !offerConditionsOf(pair, place)?.requires)
    .map((pair) => itemName(pair, place))
}

/** Names of items that must be the only pick under a heading that otherwise allows several, such as a pair of claws. */
export function itemsExcludingOthers(way: ChildNode[], place: OptionContext): string[] {
  const heading = way.at(-2)
  if (!heading?.group || maxCountOf(heading, place.world) < 2) return []
  const inside = new Set(entriesBelow(heading, place))
  return requiredPicks([heading], place)
    .filter((id) => inside.has(id) && maxCountOf(heading, contextWithPick(place, place.world, id)) === 1)
    .flatMap((id) => place.called?.get(id) ?? [])
}

const entriesBelow = (group: Node, place: OptionContext): string[] =>
  childrenOf(place.tree, group).flatMap((child) => (child.group ? entriesBelow(child, place) : child.id))

/** Whether a group is a choice itself, and not only a heading over several. */
export function isChoice(group: ChildNode, place: OptionContext): boolean {
  if (summedUp(group, place).length) return false
  const bounded = (group.constraints ?? []).some(
    ({ scope, field }) => field === 'selections' && scope === 'parent',
  )
  return (
    bounded ||
    unitCapOf(group, place.world) !== undefined ||
    Boolean(group.defaultSelectionEntryId) ||
    !childrenOf(place.tree, group).some((child) => child.group)
  )
}
