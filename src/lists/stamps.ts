interface Stamped {
  updatedAt?: string
  /** Of the last edit of the content, where something else has changed since. */
  editedAt?: string
}

/** Marks a content edit at `time`. */
export function stampEdit<T extends Stamped>(item: T, time: string): T {
  const { editedAt: _, ...rest } = item
  return { ...(rest as T), updatedAt: time }
}

/** Marks a change at `time` that is no content edit: the time of the last one stays known. */
export const stampAside = <T extends Stamped>(item: T, time: string): T => ({
  ...item,
  updatedAt: time,
  editedAt: item.editedAt ?? item.updatedAt,
})
