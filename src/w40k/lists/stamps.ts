import type { Roster } from './records'

/** Marks a content edit at `time`. */
export function stampEdit(roster: Roster, time: string): Roster {
  const { editedAt: _, ...rest } = roster
  return { ...rest, updatedAt: time }
}

/** Marks a change at `time` that is no content edit: the time of the last one stays known. */
export function stampAside(roster: Roster, time: string): Roster {
  return { ...roster, updatedAt: time, editedAt: roster.editedAt ?? roster.updatedAt }
}
