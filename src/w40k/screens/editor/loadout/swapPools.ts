import type { WeaponGroup, WeaponOption } from '@/w40k/data/records'
import { countPicks } from '@/w40k/lists/loadout/groups'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import type { PickMap } from '@/w40k/lists/records'

// A swap pool is a slot in which a model carries a fixed number of items: one more of an item means one less of
// another. An item that is removed is replaced by one from the default loadout.

type Picks = Readonly<PickMap>
/** How often an option can be picked, given the other picks. */
type CapOf = (option: WeaponOption, picks: Picks) => number

const MOST_STEPS = 64

const kitIndex = ({ defaults = [] }: WeaponGroup, option: WeaponOption): number =>
  defaults.findIndex((item) => item === optKey(option) || item === option.name)

const countIn = (picks: Picks, option: WeaponOption) => picks[optKey(option)] ?? 0

function shifted(picks: Picks, option: WeaponOption, step: 1 | -1): PickMap {
  const { [optKey(option)]: n = 0, ...rest } = picks
  return n + step > 0 ? { ...rest, [optKey(option)]: n + step } : rest
}

const find = (group: WeaponGroup, key: string) => group.options.find((option) => optKey(option) === key)

export function raiseOne(group: WeaponGroup, picks: Picks, key: string, capOf: CapOf): PickMap | undefined {
  const option = find(group, key)
  if (!option || countIn(picks, option) + 1 > capOf(option, picks)) return undefined
  const raised = shifted(picks, option, 1)
  if (countPicks(group, picks) < (group.max ?? 0)) return raised
  const [donor] = group.options
    .filter((other) => other !== option && countIn(picks, other) > 0)
    .map((other) => ({ other, kit: kitIndex(group, other), n: countIn(picks, other) }))
    .sort((a, b) => Number(b.kit >= 0) - Number(a.kit >= 0) || b.n - a.n || b.kit - a.kit)
  return donor && shifted(raised, donor.other, -1)
}

export function lowerOne(group: WeaponGroup, picks: Picks, key: string, capOf: CapOf): PickMap | undefined {
  const option = find(group, key)
  if (!option || !countIn(picks, option)) return undefined
  const lowered = shifted(picks, option, -1)
  if (countPicks(group, picks) > (group.max ?? 0)) return lowered
  const receiver = group.options
    .filter((other) => other !== option && kitIndex(group, other) >= 0)
    .sort((a, b) => kitIndex(group, a) - kitIndex(group, b))
    .find((other) => countIn(lowered, other) + 1 <= capOf(other, lowered))
  return receiver && shifted(lowered, receiver, 1)
}

/** The picks with the option's count as near to `target` as the pool allows. */
export function swapPoolMove(
  group: WeaponGroup,
  picks: Picks,
  key: string,
  target: number,
  capOf: CapOf,
): PickMap {
  let now: PickMap = { ...picks }
  for (let step = 0; step < MOST_STEPS; step++) {
    const n = now[key] ?? 0
    const next = n === target ? undefined : (n < target ? raiseOne : lowerOne)(group, now, key, capOf)
    if (!next) break
    now = next
  }
  return now
}

/** The lowest and highest count that the option can reach, given the other picks. */
export function swapPoolRange(group: WeaponGroup, picks: Picks, key: string, capOf: CapOf) {
  const reach = (target: number) => swapPoolMove(group, picks, key, target, capOf)[key] ?? 0
  const n = picks[key] ?? 0
  return { min: Math.min(n, reach(0)), max: Math.max(n, reach((group.max ?? 0) + 1)) }
}
