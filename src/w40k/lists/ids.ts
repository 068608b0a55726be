import type { Roster } from './records'

const BASE_36 = 36

/** `length` random base-36 characters. */
export function randomText(length: number): string {
  let text = ''
  while (text.length < length) text += Math.floor(Math.random() * BASE_36).toString(BASE_36)
  return text
}

/** A new id for a list or a unit entry. */
export function genId(): string {
  return `${Date.now().toString(BASE_36)}-${randomText(6)}`
}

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
