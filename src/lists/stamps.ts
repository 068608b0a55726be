interface Stamped {
  updatedAt?: string
  /** Time of the player's last edit. Absent if it is the same as `updatedAt`. */
  editedAt?: string
}

/** Marks a content edit at `time`. */
export function stampEdit<T extends Stamped>(item: T, time: string): T {
  const { editedAt: _, ...rest } = item
  return { ...(rest as T), updatedAt: time }
}

/** Marks a change at `time` that isn't a content edit, and keeps the time of the last edit in `editedAt`. */
export const withNonEditChangeTime = <T extends Stamped>(item: T, time: string): T => ({
  ...item,
  updatedAt: time,
  editedAt: item.editedAt ?? item.updatedAt,
})
