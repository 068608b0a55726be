import { norm } from '@/basics/names'
import type { HH3OptionGroup } from '../data/records'

/** Names of hidden option groups. If option names are given, a group is only hidden if it offers all of them. */
const HIDDEN_GROUPS = new Map<string, readonly string[]>([
  ['prosperine arcana', []],
  ['weapons of desperation', []],
  ['characteristics increased', ['willpower', 'cool', 'intelligence']],
  ['choose one', ['clone', 'aberrant']],
])

/** Whether offers, previews and loadouts leave out this group. Groups for certain legions are always shown. */
export function hh3GroupHidden(group: Pick<HH3OptionGroup, 'name' | 'options' | 'legionGate'>): boolean {
  if (group.legionGate) return false
  const hidden = HIDDEN_GROUPS.get(norm(group.name))
  if (!hidden) return false
  const offered = group.options.map((option) => norm(option.name))
  return hidden.every((name) => offered.includes(name))
}
