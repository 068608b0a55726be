import { norm } from '@/basics/names'
import type { HH3OptionGroup } from '../data/records'

/** Names of the option groups that are left out. If option names are given, only a group that offers all of them is. */
const HIDDEN_GROUPS = new Map<string, readonly string[]>([
  ['prosperine arcana', []],
  ['weapons of desperation', []],
  ['characteristics increased', ['willpower', 'cool', 'intelligence']],
  ['choose one', ['clone', 'aberrant']],
])

/** Groups that offers, previews and loadouts keep out of sight. One of a legion's own is always shown. */
export function hh3GroupHidden(group: Pick<HH3OptionGroup, 'name' | 'options' | 'legionGate'>): boolean {
  if (group.legionGate) return false
  const hidden = HIDDEN_GROUPS.get(norm(group.name))
  if (!hidden) return false
  const offered = group.options.map((option) => norm(option.name))
  return hidden.every((name) => offered.includes(name))
}
