import type { HH3Weapon } from '@/hh3/data/records'
import type { Node } from '../source/catalogue.ts'
import type { CatalogueTree } from '../source/tree.ts'
import {
  type ChildNode,
  changes,
  childrenOf,
  conditionsOf,
  isHidden,
  isOpen,
  maxCountOf,
  minCountOf,
  modifiersOf,
  nameOf,
} from './conditionContext.ts'
import { isDecidedOutsideUnit, type OptionContext } from './gates.ts'
import { isChoice } from './headings.ts'
import { itemName, itemWeapon } from './items.ts'
import { correctedSpelling, mentions } from './names.ts'
import { isDefaultOf } from './presets.ts'
import { isWeapon, profilesAndRulesOf, weaponOf } from './profiles.ts'

export const categoriesOf = (node: Node, place: OptionContext): string[] => [
  node.id,
  ...(node.linkId ? [node.linkId] : []),
  ...(node.categoryLinks ?? []).flatMap(({ targetId = '' }) => targetId),
  ...changes(node, 'category', place.world)
    .filter(({ type }) => type === 'add')
    .map(({ value }) => String(value)),
]

/** Ids of the categories that the unit only has with one of its options, each with the id of that option. */
export const categoriesByOption = (node: Node): ReadonlyMap<string, string> =>
  new Map(
    modifiersOf(node)
      .filter(({ modifier }) => modifier.field === 'category' && modifier.type === 'add')
      .flatMap(({ modifier, holders }) =>
        holders
          .flatMap(conditionsOf)
          .filter(({ type, field }) => type === 'atLeast' && field === 'selections')
          .map(({ childId }): [string, string] => [String(modifier.value), childId]),
      ),
  )

export interface ModelPath {
  way: ChildNode[]
  pool?: ChildNode
}

/** The models of a unit or sub-unit, including those inside groups. */
export function modelsOf(tree: CatalogueTree, node: Node, way: ChildNode[] = []): ModelPath[] {
  return childrenOf(tree, node).flatMap((child): ModelPath[] => {
    if (isDecidedOutsideUnit(child)) return []
    const inner = [...way, child]
    if (child.type === 'model') return [{ way: inner }]
    if (!child.group) return []
    return modelsOf(tree, child, inner).map((model) => ({ pool: child, ...model }))
  })
}

/** Ids of everything that a model or a unit starts with. */
export function startingKit(
  tree: CatalogueTree,
  node: Node,
  place: OptionContext,
  bearer = node.name ?? '',
): string[] {
  return childrenOf(tree, node).flatMap((child): string[] => {
    if (isDecidedOutsideUnit(child) || child.type === 'model' || !isOpen(child, place.world)) return []
    if (child.group) {
      const kit = startingKit(tree, child, place, bearer)
      const children = childrenOf(tree, child)
      // A "Cataphractii Chaplain" wears Cataphractii armour, even if nothing else says so.
      const preset =
        children.find((each) => isDefaultOf(tree, each, child)) ??
        (minCountOf(child, place.world)
          ? children.find((each) => mentions(bearer, each.name ?? ''))
          : undefined)
      return preset ? [preset.id, ...(preset.linkId ? [preset.linkId] : []), ...kit] : kit
    }
    return minCountOf(child, place.world) ? [child.id, ...(child.linkId ? [child.linkId] : [])] : []
  })
}

/** Weapons and wargear listed directly with a unit or a model, without an entry of their own. */
export const gearWithoutOwnEntry = ({ tree, world }: OptionContext, node: Node): HH3Weapon[] =>
  (node.profiles ?? [])
    .filter((profile) => isWeapon(profile) || profile.typeName === 'Wargear')
    .map(({ modifiers: _, ...profile }) => {
      // The weapon as printed. Rules that make it stronger are listed with the unit.
      const name = correctedSpelling(nameOf(profile, world))
      return weaponOf(tree, { id: profile.id, profiles: [profile] }, name, world) ?? { name, modes: [] }
    })

export interface Kit {
  fixed: { way: ChildNode[]; count: number }[]
  loose: ChildNode[][]
  choices: ChildNode[][]
}

/** Everything below a model or a unit: what it carries, what it may carry, and its choices. */
export function kitOf(place: OptionContext, node: Node, way: ChildNode[] = []): Kit {
  const kit: Kit = { fixed: [], loose: [], choices: [] }
  const take = (more: Kit) => {
    kit.fixed.push(...more.fixed)
    kit.loose.push(...more.loose)
    kit.choices.push(...more.choices)
  }
  for (const child of childrenOf(place.tree, node)) {
    if (isDecidedOutsideUnit(child) || child.type === 'model' || child.type === 'unit') continue
    const inner = [...way, child]
    if (child.group) {
      if (modelsOf(place.tree, child).length) continue
      const given = childrenOf(place.tree, child).filter(
        (item) => !item.group && isAlwaysThere(item, place) && !isRuleOnly(place, item),
      )
      if (!isChoice(child, place)) take(kitOf(place, child, inner))
      else if (!given.length || Number.isFinite(maxCountOf(child, place.world))) kit.choices.push(inner)
      else {
        // Some lists have standard equipment among their options.
        kit.fixed.push(
          ...given.map((item) => ({ way: [...inner, item], count: minCountOf(item, place.world) })),
        )
        kit.choices.push([...way, without(child, given)])
      }
      continue
    }
    const count = isHidden(child, place.world) ? 0 : minCountOf(child, place.world)
    if (count) kit.fixed.push({ way: inner, count })
    else kit.loose.push(inner)
    // What the item itself contains: choices, a second weapon, or the weapon that a rule gives.
    const inside = count ? kitOf(place, child, inner) : undefined
    const brings = isRuleOnly(place, child) || profilesAndRulesOf(place.tree, child).some(isWeapon)
    if (inside) take(brings ? { ...inside, loose: [] } : choicesOnly(inside))
  }
  return kit
}

/** Whether no choice can remove the item. */
const isAlwaysThere = (item: ChildNode, { world }: OptionContext): boolean =>
  !isHidden(item, world) &&
  minCountOf(item, world) > 0 &&
  !modifiersOf(item).some(({ modifier }) => item.constraints?.some(({ id }) => id === modifier.field))

const without = (group: ChildNode, items: readonly ChildNode[]): ChildNode => {
  const stays = ({ id }: Node) => !items.some((item) => item.id === id || item.linkId === id)
  return {
    ...group,
    selectionEntries: group.selectionEntries?.filter(stays),
    entryLinks: group.entryLinks?.filter(stays),
  }
}

const choicesOnly = (kit: Kit): Kit => ({ fixed: [], loose: [], choices: kit.choices })

export const wargear = (way: ChildNode[], place: OptionContext): HH3Weapon => {
  const name = itemName(way, place)
  return itemWeapon(way, name, place) ?? { name, modes: [] }
}

/** Whether an entry only states that the unit has a rule or belongs to a category. */
export function isRuleOnly(place: OptionContext, node: Node): boolean {
  const info = profilesAndRulesOf(place.tree, node)
  return !info.some(({ typeName = '' }) => /Weapon|Wargear/.test(typeName)) && info.length > 0
}

/** Whether an entry is a discipline whose name tells the app which powers its bearer has. */
function isDiscipline({ tree }: OptionContext, node: Node): boolean {
  const info = profilesAndRulesOf(tree, node)
  return (
    info.some(({ typeName = '' }) => /^Psychic (?:Power|Reaction)$/.test(typeName)) &&
    !info.some(({ isRule, name }) => isRule && name === node.name)
  )
}

export const isCarried = (place: OptionContext, { way }: { way: ChildNode[] }): boolean =>
  !isRuleOnly(place, way.at(-1)!) || isDiscipline(place, way.at(-1)!)

/** Whether an item makes its bearer bulky, as a jump pack does. */
export const isBulky = ({ tree }: OptionContext, node: Node): boolean =>
  profilesAndRulesOf(tree, node).some(({ name = '' }) => name.startsWith('Bulky'))

/** Whether the maximum grows with the size of the unit. */
export const growsWithUnit = ({ constraints = [], ...node }: Node): boolean =>
  modifiersOf(node).some(
    ({ modifier }) => modifier.repeats?.length && constraints.some(({ id }) => id === modifier.field),
  )

export const subUnitsIn = ({ tree, world }: OptionContext, node: Node): ChildNode[] =>
  childrenOf(tree, node).filter((child) => child.type === 'unit' && isOpen(child, world))
