import type { HH3OptionGroup, HH3Weapon } from '@/hh3/data/records'
import { exchangedIn, tellsOf } from './names.ts'

/** What a title gives up, of what the model carries: "mortifier bolter" speaks of no bolter. */
function givenUpIn(title: string, carried: readonly string[]): string[] {
  const told = carried.filter((name) => tellsOf(exchangedIn(title), name))
  return told.filter((name) => !told.some((other) => other !== name && tellsOf(other, name)))
}

const isClosedBy = ({ zeroedBy = [] }: HH3OptionGroup, { name, options }: HH3OptionGroup): boolean =>
  [name, ...options.map((option) => option.name)].some((each) => zeroedBy.includes(each))

/**
 * "One in five may have its bolter exchanged for" is a list of its own beside that of the bolter, and the bolter has to
 * go with it.
 */
export function exchanging<T extends HH3OptionGroup>(groups: readonly T[], fixed: readonly HH3Weapon[]): T[] {
  const owners = groups.filter((group) => group.default !== undefined && !group.oathGate)
  const carried = [...new Set([...fixed.map(({ name }) => name), ...owners.map((group) => group.default!)])]
  const out = [...groups]
  for (const [place, group] of groups.entries()) {
    if (group.default !== undefined || group.requiresOption || group.exchangeSlot) continue
    const [given, ...more] = givenUpIn(group.name, carried)
    if (given === undefined || more.length) continue
    const weapon = fixed.find(({ name }) => name === given)
    if (weapon) {
      const { open: _, ...rest } = group
      const kept = { name: given, ...(weapon.modes.length && { weapon }) }
      out[place] = { ...rest, max: 1, default: given, options: [kept, ...group.options] } as T
      continue
    }
    const at = groups.findIndex((each) => owners.includes(each) && each.default === given)
    const owner = out[at]!
    if (isClosedBy(owner, group)) continue
    const exchangeSlot = owner.exchangeSlot ?? owner.name.replace(/:$/, '')
    out[at] = { ...owner, exchangeSlot, exchangeOwner: true }
    out[place] = { ...group, exchangeSlot }
  }
  return out
}
