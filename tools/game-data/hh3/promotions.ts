import type { HH3Model, HH3Option, HH3OptionGroup } from '@/hh3/data/records'
import type { Node } from '../source/catalogue.ts'
import { type ChildNode, changes } from './conditionContext.ts'
import { type OptionContext, ownName } from './gates.ts'
import { categoriesByOption } from './kit.ts'
import { correctedSpelling } from './names.ts'

/** A sub-type that a prime advantage gives to a model, with its category in the sources. */
interface Promotion {
  kind: string
  subType: string
}

const subTypeOf = ({ tree }: OptionContext, kind: string): string | undefined =>
  /^(\S+)(?: Model)? Sub-Type$/i.exec(tree.target(kind)?.name ?? '')?.[1]

/** Sub-types that prime advantages can give to the model: "Master Sergeant" makes it a Champion. */
export const promotionsOf = (place: OptionContext, model: Node): Promotion[] =>
  [...categoriesByOption(model)].flatMap(([kind, pick]) => {
    const subType = subTypeOf(place, kind)
    const isOfAdvantage = place.advantages.has(correctedSpelling(place.tree.target(pick)?.name ?? ''))
    return subType && isOfAdvantage ? { kind, subType } : []
  })

/** How the traits that a unit can choose change its models: those with Rapturous Sensation are Light. */
export const changesByTrait = (
  traits: readonly ChildNode[],
  place: OptionContext,
): NonNullable<HH3Model['changes']> =>
  traits.flatMap((trait) =>
    changes(trait, 'category', place.world).flatMap(({ type, value }) => {
      const gains = type === 'add' && subTypeOf(place, String(value))
      return gains
        ? { when: { option: ownName(trait, place.world) }, statMods: [{ stat: 'Type', gains }] }
        : []
    }),
  )

/** Sub-types that the unit's options can give to its models: the option "Malefic" makes a Tech-Priest Malefic. */
export const changesByPick = (
  place: OptionContext,
  offered: readonly string[],
): NonNullable<HH3Model['changes']> =>
  [...(place.kinds ?? [])].flatMap(([kind, pick]) => {
    const gains = subTypeOf(place, kind)
    const option = correctedSpelling(place.tree.target(pick)?.name ?? '')
    return gains && offered.includes(option) ? { when: { option }, statMods: [{ stat: 'Type', gains }] } : []
  })

export const withModelKind = (place: OptionContext, kind: string): OptionContext => ({
  ...place,
  world: { ...place.world, model: new Set([...place.world.model, kind]) },
})

/** The option groups by name. Some models have two with the same name. */
const groupsByName = (groups: readonly HH3OptionGroup[]): ReadonlyMap<string, HH3OptionGroup> =>
  new Map(
    groups.map((group, place) => {
      const before = groups.slice(0, place).filter(({ name }) => name === group.name)
      return [`${group.name}#${before.length}`, group]
    }),
  )

/** Some items are available to more armies if the model is a Champion. These armies get a separate list. */
function forMoreArmies(group: HH3OptionGroup, promoted: HH3OptionGroup | undefined): HH3Option[] {
  return group.options.flatMap(({ name, legionGate, panoplyGate = [] }) => {
    const wider = promoted?.options.find((option) => option.name === name)
    const legions = wider?.legionGate?.filter((legion) => !legionGate?.includes(legion)) ?? []
    const armouries = wider?.panoplyGate?.filter((legion) => !panoplyGate.includes(legion)) ?? []
    if (!wider || !legionGate || !(legions.length || armouries.length)) return []
    // Shattered Legions have the item if one of their Legions' armouries has it.
    const survivors = wider.legionGate!.filter((each) => each === 'shattered-legions' && armouries.length)
    return {
      ...wider,
      legionGate: [...new Set([...legions, ...survivors])],
      ...(armouries.length && { panoplyGate: armouries }),
    }
  })
}

/**
 * Adds the `exchangeSlot` of the promoted model's group. A promotion can add more groups that exchange the same weapon.
 */
const sharingSlot = (
  group: HH3OptionGroup,
  { exchangeSlot, exchangeOwner }: Partial<HH3OptionGroup> = {},
): HH3OptionGroup =>
  exchangeSlot && exchangeOwner && !group.exchangeSlot ? { ...group, exchangeSlot, exchangeOwner } : group

/** Adds the options that a model only has after a promotion. A unit can only promote one of its models. */
export function withPromotionOptions(
  groups: readonly HH3OptionGroup[],
  promoted: readonly HH3OptionGroup[],
  { subType, isOneOfMany }: Pick<Promotion, 'subType'> & { isOneOfMany: boolean },
): HH3OptionGroup[] {
  const gate = { subTypeGate: [subType], ...(isOneOfMany && { unitMax: 1 }) }
  const own = groupsByName(groups)
  const more = groupsByName(promoted)
  const merged = [...own].flatMap(([key, group]) => {
    const isNew = ({ name }: HH3Option) => !group.options.some((option) => option.name === name)
    const gained = more.get(key)?.options.filter(isNew) ?? []
    const options = [...group.options, ...gained.map((option) => ({ ...option, ...gate }))]
    const wider = forMoreArmies(group, more.get(key))
    if (!wider.length) return { ...sharingSlot(group, more.get(key)), ...(gained.length && { options }) }
    const { default: given, min: _, exchangeOwner: __, ...head } = group
    const label = group.name.replace(/:$/, '')
    const slot = given !== undefined && { exchangeSlot: group.exchangeSlot ?? label }
    return [
      { ...group, options, ...slot, ...(slot && { exchangeOwner: true as const }) },
      { ...head, ...gate, ...slot, name: `${label} (${subType})`, options: wider },
    ]
  })
  const further = [...more].filter(([key]) => !own.has(key))
  return [...merged, ...further.map(([, group]) => ({ ...group, ...gate }))]
}
