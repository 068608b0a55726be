import type { Node } from '../source/catalogue.ts'
import type { CatalogueTree } from '../source/tree.ts'
import {
  type ChildNode,
  changes,
  childrenOf,
  isHidden,
  isOpen,
  minCountOf,
  nameOf,
} from './conditionContext.ts'
import { contextWhereAvailable, type OptionContext, ownName, targetIdsByLinkId } from './gates.ts'
import { itemName, type OptionDraft } from './items.ts'
import { exchangedItemIn, mentions } from './names.ts'

/** Whether `child` is the group's default. The group can store the item's id, or that of a link to the item. */
export const isDefaultOf = (
  tree: CatalogueTree,
  child: ChildNode,
  { defaultSelectionEntryId: wanted }: Node,
): boolean =>
  wanted !== undefined &&
  (child.id === wanted || child.linkId === wanted || targetIdsByLinkId(tree).get(wanted) === child.id)

/** The defaults of a group, as many as it requires: its own first, then those of groups inside it. */
function defaultsOf(way: ChildNode[], place: OptionContext, wanted: number): string[] {
  const group = way.at(-1)!
  const children = childrenOf(place.tree, group)
  const world = contextWhereAvailable(way, place) ?? place.world
  const amount = (child: ChildNode) =>
    Number(
      changes(child, 'defaultAmount', world).at(-1)?.value ??
        (child as { defaultAmount?: string }).defaultAmount ??
        0,
    )
  const own = children
    .filter((child) => !child.group && !isHidden(child, world))
    .flatMap((child) => {
      const times = Math.max(amount(child), isDefaultOf(place.tree, child, group) ? 1 : 0)
      return Array.from({ length: times }, () => itemName([...way, child], place))
    })
  for (const child of children) {
    if (own.length >= wanted) break
    if (child.group && isOpen(child, world))
      own.push(...defaultsOf([...way, child], place, wanted - own.length))
  }
  return own.slice(0, wanted)
}

const freeOptionIn = (text: string, options: readonly OptionDraft[]): OptionDraft | undefined =>
  options.find((option) => !option.points && mentions(text, option.name))

/** The parts of a choice that have been read so far. */
interface Choice {
  name: string
  options: readonly OptionDraft[]
  min: number
  max: number
}

/** Works out a group's default items from its title and prices, if the catalogue doesn't state them. */
function namedDefaults(group: ChildNode, { name, options, min, max }: Choice, bearer: string): string[] {
  // "Its chainsword and/or bolt pistol exchanged for" names two defaults.
  const both = options.filter((option) => !option.points && mentions(name, option.name))
  if (min > 1 && both.length === min) return both.map((option) => option.name)
  const told = freeOptionIn(`${name} ${bearer}`, options)
  const free = options.find(
    (option) => !option.points && !option.legionGate && !option.zeroedBy && !option.requires && !option.under,
  )
  // If only one option is free of charge, the model carries that.
  const [only, ...others] = options.filter(({ points, requires, under }) => !points && !requires && !under)
  const printed = max === 1 && options.length > 1 && !others.length ? only : undefined
  // In groups with these titles, the model starts with the first option that has no price and no condition.
  const isExchange = /^(?:may exchange|terminator armour)$/i.test(name)
  const given = told ?? (group.defaultSelectionEntryId || isExchange ? free : undefined) ?? printed
  return given ? [given.name] : []
}

/** The names of a choice's defaults. */
export function namesOfDefaultItems(way: ChildNode[], place: OptionContext, choice: Choice): string[] {
  const { name, options, min, max } = choice
  const presets = Number.isFinite(max) ? defaultsOf(way, place, max) : []
  // A title such as "May exchange bolter for" names the default item.
  const titles = [name, ...childrenOf(place.tree, way.at(-1)!).map((child) => nameOf(child, place.world))]
  const exchanged =
    max === 1 ? titles.flatMap((title) => freeOptionIn(exchangedItemIn(title), options) ?? [])[0] : undefined
  if (exchanged && !presets.some((each) => mentions(name, each))) presets.splice(0, 1, exchanged.name)
  return min && !presets.length ? namedDefaults(way.at(-1)!, choice, place.bearer ?? '') : presets
}

/** For a group without a limit: the items that a model carries until it picks another option. */
export const printedDefaultsIn = (group: ChildNode, { tree, world }: OptionContext): string[] =>
  childrenOf(tree, group)
    .filter((child) => !child.group && !isHidden(child, world) && minCountOf(child, world) > 0)
    .map((child) => ownName(child, world))
