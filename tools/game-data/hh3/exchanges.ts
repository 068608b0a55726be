import type { HH3OptionGroup, HH3Weapon } from '@/hh3/data/records'
import { exchangedItemIn, mentions } from './names.ts'
import { withFilteredExclusions } from './partners.ts'

/** The weapon that is left of a pair once "one of its bolt pistols" has been exchanged. */
function otherOfPair(title: string, { name, ...weapon }: HH3Weapon): HH3Weapon | undefined {
  const [, first, rest] = /^Two (.)(.+)s$/.exec(name) ?? []
  const told = exchangedItemIn(title)
  const isOne =
    first && [`one ${first}${rest}`, `one of its ${first}${rest}s`].some((one) => mentions(told, one))
  return isOne ? { name: `${first.toUpperCase()}${rest}`, ...weapon } : undefined
}

/**
 * The weapons that the group's options replace. "Exchange its mortifier bolter" doesn't also replace a plain bolter.
 */
function givenUpFor({ name: title, default: usual }: HH3OptionGroup, carried: readonly HH3Weapon[]) {
  if (usual !== undefined) return carried.filter(({ name }) => name === usual)
  const told = carried.filter(
    (weapon) => mentions(exchangedItemIn(title), weapon.name) || otherOfPair(title, weapon),
  )
  return told.filter(({ name }) => !told.some((other) => other.name !== name && mentions(other.name, name)))
}

const isIn = (each: string, { name, options }: HH3OptionGroup): boolean =>
  each === name || options.some((option) => option.name === each)

const isClosedBy = ({ zeroedBy = [] }: HH3OptionGroup, group: HH3OptionGroup): boolean =>
  zeroedBy.some((each) => isIn(each, group))

/** The default item of a list, which the model has until it takes something else. */
const defaultItemOf = ({ default: usual, options }: HH3OptionGroup): HH3Weapon[] =>
  options.flatMap(({ name, weapon }) => (name === usual ? (weapon ?? { name, modes: [] }) : []))

/**
 * Links option groups that replace the same weapon, so that a model can only replace it once. For example, a bolter can
 * have one group for all models, and another for one model in five or for armies with a certain oath.
 */
export function withExchanges<T extends HH3OptionGroup>(
  groups: readonly T[],
  fixed: readonly HH3Weapon[],
): T[] {
  const owners = groups.filter((group) => group.default !== undefined && !group.oathGate)
  const carried = [...fixed, ...owners.flatMap(defaultItemOf)]
  const out = [...groups]
  const share = (owner: T, at: number, place: number, leaves: Pick<T, 'leaves'> | undefined) => {
    const exchangeSlot = owner.exchangeSlot ?? owner.name.replace(/:$/, '')
    out[at] = { ...owner, exchangeSlot, exchangeOwner: true }
    out[place] = { ...groups[place]!, exchangeSlot, ...leaves }
  }
  for (const [place, group] of groups.entries()) {
    if (owners.includes(group) || group.requiresOption || group.exchangeSlot) continue
    const [given, ...more] = givenUpFor(group, carried)
    if (given === undefined || more.some(({ name }) => name !== given.name)) continue
    const left = otherOfPair(group.name, given)
    const leaves = left && { leaves: left }
    if (fixed.includes(given)) {
      if (group.default !== undefined) continue
      const isAlike = (each: T) => each.default === given.name && !each.legionGate && !each.oathGate
      const first = out.slice(0, place).findIndex(isAlike)
      if (first >= 0) {
        share(out[first]!, first, place, leaves)
        continue
      }
      const { open: _, ...rest } = group
      const kept = { name: given.name, ...(given.modes.length && { weapon: given }) }
      out[place] = { ...rest, max: 1, default: given.name, ...leaves, options: [kept, ...group.options] } as T
      // If a Legion has its own group of replacements for this weapon, link it to the current group, so that the weapon
      // can only be exchanged once.
      for (const [at, { legionGate, default: usual }] of groups.entries()) {
        if (!legionGate || usual !== given.name) continue
        share(out[place]!, place, at, undefined)
        const { default: _usual, options, ...own } = out[at]!
        out[at] = { ...own, options: options.filter(({ name }) => name !== usual) } as T
      }
      continue
    }
    // Two groups can own the same gun, one for each arm. Use the nearest one before `group`.
    const isOwner = (each: T) => owners.includes(each) && each.default === given.name
    const at = groups.slice(0, place).findLastIndex(isOwner)
    const owner = out[at]!
    // Groups whose picks rule out picks from `owner`. If that is only `group`, the weapon can't be exchanged twice
    // anyway.
    const closers = groups.filter((other) => isClosedBy(groups[at]!, other))
    if (closers.includes(group) && closers.length === 1) continue
    share(
      withFilteredExclusions(owner, (name) => !isIn(name, group)),
      at,
      place,
      leaves,
    )
  }
  return out
}
