import type { HH3Option, HH3OptionGroup } from '@/hh3/data/records'
import type { Gated, Partner } from './gates.ts'

export const same = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

type Tied<T> = T & Pick<Gated, 'goesWith'>

/** The groups in which a model gives up things that it begins with for some that don't do as well. */
export function takersOf({ kept, others }: Partner, groups: readonly HH3OptionGroup[]): HH3OptionGroup[] {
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

/** A group or an option with only those closers that count. */
export function closedOnlyBy<T extends Closable>(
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

/** Of a list without a limit each thing is closed by itself: for one model at a time, and not for the whole squad. */
export const shutBy = (group: HH3OptionGroup, takers: readonly HH3OptionGroup[]): HH3OptionGroup =>
  group.open
    ? { ...group, options: group.options.map((option) => closedBy(option, takers)) }
    : closedBy(group, takers)

const offers = ({ default: usual, options }: HH3OptionGroup, need: string): boolean =>
  usual !== need && options.some(({ name }) => name === need)

/** Of two bolters one has a bayonet: each of these lists is closed by the others. */
const oneOf = (lists: readonly HH3OptionGroup[]): HH3OptionGroup[] =>
  lists.map((list) => {
    const rivals = lists.flatMap(({ name }) => (name === list.name ? [] : name))
    return { ...list, zeroedBy: [...(list.zeroedBy ?? []), ...rivals] }
  })

/**
 * What goes with a thing that the model begins with is closed by whatever takes the place of that thing. What it goes
 * with as well has lists of its own.
 */
export const untied = (groups: readonly Tied<HH3OptionGroup>[]): HH3OptionGroup[] =>
  groups.flatMap(({ goesWith, ...group }) => {
    const besides = (needs: readonly string[], options: HH3Option[]) =>
      needs.map((need) => ({
        ...group,
        name: `${group.name.replace(/:$/, '')} (${need})`,
        requiresOption: need,
        capFromPicks: { [need]: 1 },
        options,
      }))
    const takenFor = ({ others }: Partner, takers: readonly HH3OptionGroup[]) =>
      others.filter((need) => takers.some((taker) => offers(taker, need)))
    const lists: HH3OptionGroup[] = []
    const options = group.options.map(({ goesWith: partner, ...option }: Tied<HH3Option>) => {
      if (!partner || same(partner, goesWith)) return option
      const takers = takersOf(partner, groups)
      lists.push(...besides(takenFor(partner, takers), [option]))
      return closedBy(option, takers)
    })
    if (!goesWith) return [{ ...group, options }, ...lists]
    const takers = takersOf(goesWith, groups)
    // The same thing can come in place of another one, too: a bolter for a pistol.
    const again = goesWith.kept.filter((need) =>
      groups.some((other) => !takers.includes(other) && offers(other, need)),
    )
    const all = [
      shutBy({ ...group, options }, takers),
      ...lists,
      ...besides([...takenFor(goesWith, takers), ...again], options),
    ]
    return again.length ? oneOf(all) : all
  })
