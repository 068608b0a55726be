import type { Roster } from './records'

/** How much of a list's name a player can type. */
export const LIST_NAME_MAX = 60

/** The name for a copy of `name` that none of the `taken` names equals. */
export function copyName(name: string, taken: readonly string[]): string {
  const first = `${name} (copy)`
  if (!taken.includes(first)) return first
  let number = 2
  while (taken.includes(`${name} (copy ${number})`)) number++
  return `${name} (copy ${number})`
}

/** Marks a content edit at `time`. */
export function stampEdit(roster: Roster, time: string): Roster {
  const { editedAt: _, ...rest } = roster
  return { ...rest, updatedAt: time }
}

/** Marks a change at `time` that is no content edit: the time of the last one stays known. */
export function stampAside(roster: Roster, time: string): Roster {
  return { ...roster, updatedAt: time, editedAt: roster.editedAt ?? roster.updatedAt }
}
