import type { HH3Option, HH3OptionGroup } from '@/hh3/data/records'
import type { ItemOfferConditions, RequiredGear } from './gates.ts'

export const isDeepEqual = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

type Tied<T> = T & Pick<ItemOfferConditions, 'goesWith'>

/**
 * The groups through which a model can lose the starting items that an option requires. Groups in which every
 * replacement also meets the requirement are left out.
 */
export function groupsExchangingGear(
  { kept, others }: RequiredGear,
  groups: readonly HH3OptionGroup[],
): HH3OptionGroup[] {
  const givers = groups.filter((group) => group.default !== undefined && kept.includes(group.default))
  const slots = new Set(givers.flatMap(({ exchangeSlot }) => exchangeSlot ?? []))
  const fits = ({ name }: HH3Option) => kept.includes(name) || others.includes(name)
  return groups
    .filter((group) => givers.includes(group) || slots.has(group.exchangeSlot ?? ''))
    .filter(({ options }) => !options.every(fits))
}

interface Closable {
  zeroedBy?: string[]
}

/** Keeps only the names in `zeroedBy` that `counts` accepts. */
export function withFilteredExclusions<T extends Closable>(
  { zeroedBy, ...rest }: T,
  counts: (name: string) => boolean,
): T {
  const closers = zeroedBy?.filter(counts)
  return { ...rest, ...(closers?.length && { zeroedBy: closers }) } as T
}

function closedBy<T extends Closable>(node: T, takers: readonly HH3OptionGroup[]): T {
  const closers = takers.flatMap(({ name, zeroedBy = [] }) => [name, ...zeroedBy])
  return closers.length ? { ...node, zeroedBy: [...new Set([...(node.zeroedBy ?? []), ...closers])] } : node
}

/**
 * A model that picks from one of the groups in `takers` can't pick from `group`. The squad's other models still can.
 */
export const withAddedExclusions = (
  group: HH3OptionGroup,
  takers: readonly HH3OptionGroup[],
): HH3OptionGroup =>
  group.open
    ? { ...group, options: group.options.map((option) => closedBy(option, takers)) }
    : closedBy(group, takers)

const offers = ({ default: usual, options }: HH3OptionGroup, need: string): boolean =>
  usual !== need && options.some(({ name }) => name === need)

/** Lets a model pick from only one of the lists: one bayonet, even with two bolters. */
const excludingEachOther = (lists: readonly HH3OptionGroup[]): HH3OptionGroup[] =>
  lists.map((list) => {
    const rivals = lists.flatMap(({ name }) => (name === list.name ? [] : name))
    return { ...list, zeroedBy: [...(list.zeroedBy ?? []), ...rivals] }
  })

/** Lets a model take an option only with the gear that it requires, such as a bayonet with any bolter. */
export const withRequiredGear = (groups: readonly Tied<HH3OptionGroup>[]): HH3OptionGroup[] =>
  groups.flatMap(({ goesWith, ...group }) => {
    const besides = (needs: readonly string[], options: HH3Option[]) =>
      needs.map((need) => ({
        ...group,
        name: `${group.name.replace(/:$/, '')} (${need})`,
        requiresOption: need,
        capFromPicks: { [need]: 1 },
        options,
      }))
    const takenFor = ({ others }: RequiredGear, takers: readonly HH3OptionGroup[]) =>
      others.filter((need) => takers.some((taker) => offers(taker, need)))
    const lists: HH3OptionGroup[] = []
    const options = group.options.map(({ goesWith: partner, ...option }: Tied<HH3Option>) => {
      if (!partner || isDeepEqual(partner, goesWith)) return option
      const takers = groupsExchangingGear(partner, groups)
      lists.push(...besides(takenFor(partner, takers), [option]))
      return closedBy(option, takers)
    })
    if (!goesWith) return [{ ...group, options }, ...lists]
    const takers = groupsExchangingGear(goesWith, groups)
    // Required items that the model can also get in exchange for something else, such as a bolter instead of its
    // pistol.
    const again = goesWith.kept.filter((need) =>
      groups.some((other) => !takers.includes(other) && offers(other, need)),
    )
    const all = [
      withAddedExclusions({ ...group, options }, takers),
      ...lists,
      ...besides([...takenFor(goesWith, takers), ...again], options),
    ]
    return again.length ? excludingEachOther(all) : all
  })
