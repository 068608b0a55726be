import type { HH3Model, HH3Option, HH3OptionGroup } from '@/hh3/data/records'
import type { Node } from '../source/catalogue.ts'
import { ownName, type Place } from './gates.ts'
import { kindsOf } from './kit.ts'
import { spelled } from './names.ts'
import { type Child, changes } from './world.ts'

/** A sub-type that a prime advantage gives to a model, with its category in the sources. */
interface Promotion {
  kind: string
  subType: string
}

const subTypeOf = ({ tree }: Place, kind: string): string | undefined =>
  /^(\S+) Model Sub-Type$/i.exec(tree.target(kind)?.name ?? '')?.[1]

/** What prime advantages can make of a model: a Master Sergeant is a Champion. */
export const promotionsOf = (place: Place, model: Node): Promotion[] =>
  [...kindsOf(model)].flatMap(([kind, pick]) => {
    const subType = subTypeOf(place, kind)
    const isOfAdvantage = place.advantages.has(spelled(place.tree.target(pick)?.name ?? ''))
    return subType && isOfAdvantage ? { kind, subType } : []
  })

/** What the traits that a unit chooses make of its models: those of Rapturous Sensation are Light. */
export const changesByTrait = (traits: readonly Child[], place: Place): NonNullable<HH3Model['changes']> =>
  traits.flatMap((trait) =>
    changes(trait, 'category', place.world).flatMap(({ type, value }) => {
      const gains = type === 'add' && subTypeOf(place, String(value))
      return gains
        ? { when: { option: ownName(trait, place.world) }, statMods: [{ stat: 'Type', gains }] }
        : []
    }),
  )

export const asKind = (place: Place, kind: string): Place => ({
  ...place,
  world: { ...place.world, model: new Set([...place.world.model, kind]) },
})

/** Some models have two lists of one name. */
const named = (groups: readonly HH3OptionGroup[]): ReadonlyMap<string, HH3OptionGroup> =>
  new Map(
    groups.map((group, place) => {
      const before = groups.slice(0, place).filter(({ name }) => name === group.name)
      return [`${group.name}#${before.length}`, group]
    }),
  )

/** The choices of a model with those that it only has once it is promoted. Of several alike one is. */
export function withPromoted(
  groups: readonly HH3OptionGroup[],
  promoted: readonly HH3OptionGroup[],
  { subType, isOneOfMany }: Pick<Promotion, 'subType'> & { isOneOfMany: boolean },
): HH3OptionGroup[] {
  const gate = { subTypeGate: [subType], ...(isOneOfMany && { unitMax: 1 }) }
  const own = named(groups)
  const more = named(promoted)
  const merged = [...own].map(([key, group]) => {
    const isNew = ({ name }: HH3Option) => !group.options.some((option) => option.name === name)
    const gained = more.get(key)?.options.filter(isNew) ?? []
    const options = [...group.options, ...gained.map((option) => ({ ...option, ...gate }))]
    return gained.length ? { ...group, options } : group
  })
  const further = [...more].filter(([key]) => !own.has(key))
  return [...merged, ...further.map(([, group]) => ({ ...group, ...gate }))]
}
