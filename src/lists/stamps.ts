interface Stamped {
  updatedAt?: string
  /** When the content was last edited, if something else has changed since. */
  editedAt?: string
}

/** Marks a content edit at `time`. */
export function withEditTime<T extends Stamped>(item: T, time: string): T {
  const { editedAt: _, ...rest } = item
  return { ...(rest as T), updatedAt: time }
}

/** Marks a change at `time` that isn't a content edit, and keeps the time of the last edit in `editedAt`. */
export const withNonEditChangeTime = <T extends Stamped>(item: T, time: string): T => ({
  ...item,
  updatedAt: time,
  editedAt: item.editedAt ?? item.updatedAt,
})
