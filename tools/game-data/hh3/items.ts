import type { HH3Option, HH3OptionGroup, HH3Weapon } from '@/hh3/data/records'
import type { Node } from '../source/catalogue.ts'
import { isExplanatoryRule, rulesGrantedBy } from './cards.ts'
import {
  type ChildNode,
  type ConditionContext,
  changes,
  childrenOf,
  conditionsOf,
  isHidden,
  minCountOf,
  modifiersOf,
  nameOf,
  POINTS_COST_ID,
  pointsOf,
} from './conditionContext.ts'
import {
  contextInArmyList,
  contextWhereAvailable,
  contextWithPick,
  type ItemOfferConditions,
  isDecidedOutsideUnit,
  type OptionContext,
  open,
  ownName,
} from './gates.ts'
import { correctedSpelling } from './names.ts'
import { isWeapon, profilesAndRulesOf, weaponOf } from './profiles.ts'

/** An option while it is being read. */
export interface OptionDraft extends HH3Option, Pick<ItemOfferConditions, 'besideAny'> {
  requires?: string[]
  under?: string
  /** Choices within the option. */
  further?: HH3OptionGroup[]
  /** The option's price if the model also has the option `pick`. */
  beside?: { pick: string; points: number }
}

const isPartOf = (part: string, whole: string): boolean => {
  const [a, b] = [part.trim().toLowerCase(), whole.trim().toLowerCase()]
  return a !== b && a !== '' && b.includes(a)
}

/** What an item always includes: "One volkite serpenta and one plasma pistol" contains both. */
export function itemContents(
  way: ChildNode[],
  place: OptionContext,
  world: ConditionContext,
): { way: ChildNode[]; count: number }[] {
  const item = way.at(-1)!
  // Treat the item as taken, since its contents may only be available as a part of it.
  const had = contextWithPick(place, { ...world, unit: new Set([...world.unit, item.id]) }, item.id)
  return childrenOf(place.tree, item).flatMap((child) => {
    if (child.group || isDecidedOutsideUnit(child) || isHidden(child, had)) return []
    // A part without limits is included if the item's name mentions it: "One volkite serpenta and one plasma pistol".
    const isNamed = !child.constraints?.length && isPartOf(child.name ?? '', item.name ?? '')
    const count = minCountOf(child, had) || (isNamed ? 1 : 0)
    return count ? [{ way: [...way, child], count }] : []
  })
}

/**
 * The context with the categories of the groups that contain the option, such as "Free Power Weapon". These categories
 * can change the option's price.
 */
const withHolders = (way: ChildNode[], world: ConditionContext): ConditionContext => ({
  ...world,
  holders: new Set(
    way.slice(0, -1).flatMap(({ categoryLinks = [] }) => categoryLinks.map(({ targetId = '' }) => targetId)),
  ),
})

const fullPrice = (way: ChildNode[], place: OptionContext, world: ConditionContext): number =>
  itemContents(way, place, world).reduce(
    (sum, inner) => sum + inner.count * fullPrice(inner.way, place, world),
    pointsOf(way.at(-1)!, withHolders(way, world)),
  )

/**
 * An item's price, read for an army in which the item is available. `perModel` means that the unit pays it for each of
 * its models.
 */
export function priceOf(way: ChildNode[], place: OptionContext): { points?: number; perModel?: true } {
  const node = way.at(-1)!
  const world = contextWhereAvailable(way, place) ?? place.world
  const [one, three] = [1, 3].map((size) => fullPrice(way, place, { ...world, size })) as [number, number]
  if (three !== one && one > 0) return { points: one, perModel: true }
  const prices = new Set(
    place.lists
      .map((list) => contextInArmyList(place, list))
      .filter((each) => open(way, each))
      .map((each) => fullPrice(way, place, each)),
  )
  if (prices.size > 1) place.tell(`${nameOf(node, world)} costs ${[...prices].join(' or ')}`)
  return one ? { points: one } : {}
}

/** The price that an item has together with another pick of the model, if that changes it. */
export function priceWithOtherPick(way: ChildNode[], place: OptionContext): OptionDraft['beside'] {
  const asked = modifiersOf(way.at(-1)!)
    .filter(({ modifier }) => modifier.field === POINTS_COST_ID)
    .flatMap(({ holders }) => holders.flatMap(conditionsOf))
  for (const { childId } of asked) {
    const [pick] = place.called?.get(childId) ?? []
    if (!pick) continue
    const { points = 0 } = priceOf(way, { ...place, world: contextWithPick(place, place.world, childId) })
    if (points !== (priceOf(way, place).points ?? 0)) return { pick, points }
  }
  return undefined
}

/** The weapon of an item; wargear and upgrades have none. */
export function itemWeapon(way: ChildNode[], name: string, place: OptionContext): HH3Weapon | undefined {
  const world = contextWhereAvailable(way, place) ?? place.world
  const own = weaponOf(place.tree, way.at(-1)!, name, world)
  if (own) return own
  const modes = itemContents(way, place, world).flatMap((inner) => {
    const label = itemName(inner.way, place)
    const weapon = itemWeapon(inner.way, label, place)
    return (weapon?.modes ?? []).map((mode) => ({
      ...mode,
      mode: mode.mode ? `${label} (${mode.mode})` : label,
    }))
  })
  return modes.length ? { name, modes } : undefined
}

/** An entry such as "may have melta bombs" gets the name of its contents. */
export function itemName(way: ChildNode[], place: OptionContext): string {
  const world = contextWhereAvailable(way, place) ?? place.world
  const name = ownName(way.at(-1)!, world)
  const inside = /\bmay (?:have|take)\b/i.test(name) ? itemContents(way, place, world) : []
  return inside.length === 1 ? itemName(inside[0]!.way, place) : name
}

/**
 * The name of a rule or trait, with the changes that apply in `world`. Traits in square brackets stand for a choice and
 * keep their names.
 */
export function ruleName(info: Node, world: ConditionContext): string {
  const raw = info.name?.trim() ?? ''
  const name = nameOf(info, world)
  // Some modifiers only contain the value that replaces the X.
  const whole = /^\d+$/.test(name) ? raw.replace('X', name) : name
  return correctedSpelling(/^\[/.test(raw) ? raw : whole).replace(/\(\((.*)\)\)$/, '($1)')
}

/** Categories of a psychic discipline that are traits. */
const OF_DISCIPLINE = /^(?:Anathemata|Biomancer|Diviner|Pyromancer|Telekine|Telepath|Thaumaturge)$/

export const disciplineTraits = ({ categoryLinks = [] }: Node): string[] =>
  categoryLinks.flatMap(({ name = '' }) => (OF_DISCIPLINE.test(name) ? name : []))

/** Whether an entry is a psychic discipline, even if it is listed with a weapon. */
export const isPsychic = ({ tree }: OptionContext, node: Node): boolean =>
  profilesAndRulesOf(tree, node).some(({ typeName = '' }) => typeName.startsWith('Psychic '))

/** Whether a discipline lists the rule only for its weapons or powers, not for the unit. */
export const isRuleOfPsychicPower = (place: OptionContext, node: Node, rule: string): boolean =>
  isPsychic(place, node) &&
  (isExplanatoryRule(node, rule) || (node.profiles ?? []).some((power) => power.name?.trim() === rule))

/**
 * Notes the rules that an option gives to its unit. Rules of a weapon are left out, since they only apply to the
 * weapon.
 */
export function noteGrantedRules(way: ChildNode[], name: string, place: OptionContext): void {
  const node = way.at(-1)!
  const world = contextWhereAvailable(way, place) ?? place.world
  const when = { option: name }
  const infos = profilesAndRulesOf(place.tree, node)
  if (infos.some(isWeapon) && !isPsychic(place, node)) return
  // Whether the option's group has a name in square brackets. The options in such groups are traits.
  const isChosenTrait = /^\[/.test(way.at(-2)?.name ?? '')
  if (isChosenTrait && !infos.some((info) => ruleName(info, world) === name)) place.learn({ name, when })
  for (const info of infos) {
    const isTrait = info.typeName === 'Traits'
    if ((!info.isRule && !isTrait) || isHidden(info, world)) continue
    const rule = ruleName(info, world)
    if (!isRuleOfPsychicPower(place, node, rule))
      place.learn({ name: rule, when, ...(isTrait && { kind: 'trait' }) })
  }
  const gained = changes(node, 'category', world).map(({ value }) => place.tree.target(String(value))?.name)
  // Whether the item's own text already mentions its Shield trait.
  const isToldOf = infos.some(
    ({ typeName, characteristics = [] }) =>
      typeName === 'Wargear' && /Shield Trait/i.test(JSON.stringify(characteristics)),
  )
  // Whether the option is a psychic discipline that makes its bearer a Psyker. Arcana don't, since only Psykers can
  // have them.
  const isLearned = isPsychic(place, node) && !way.some((each) => /\bArcana\b/.test(each.name ?? ''))
  const traits = [
    ...disciplineTraits(node),
    ...gained.flatMap((trait) => (trait === 'Psyker' || (trait === 'Shield' && !isToldOf) ? trait : [])),
    ...(isLearned ? ['Psyker'] : []),
  ]
  for (const trait of traits) place.learn({ name: trait, kind: 'trait', when })
  for (const rule of rulesGrantedBy(name)) place.learn({ ...rule, when })
  // Include what the item contains: the discipline in "Burning Lore", or the shield that comes with a blade.
  for (const inner of itemContents(way, place, world)) noteGrantedRules(inner.way, name, place)
}
