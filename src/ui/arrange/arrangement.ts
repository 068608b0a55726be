/**
 * The player's own order of a screen's sections, and which of them are switched off. Each screen has a table of all
 * its keys in their usual order; a key without content at the moment keeps its place.
 */
export interface Arrangement {
  order: string[]
  hidden: string[]
}

export const defaultArrangement = (keys: readonly string[]): Arrangement => ({ order: [...keys], hidden: [] })

/** Keys of a stored list that still exist, each only once. */
export function validStoredKeys(stored: unknown, keys: readonly string[]): string[] {
  if (!Array.isArray(stored)) return []
  return [...new Set(stored)].filter((key) => keys.includes(key))
}

/** Adapts a stored arrangement, perhaps from another version of the app, to the current keys. */
export function normalizeArrangement(stored: unknown, keys: readonly string[]): Arrangement {
  const { order: storedOrder, hidden } = Object(stored) as Partial<Record<keyof Arrangement, unknown>>
  const order = validStoredKeys(storedOrder, keys)
  keys.forEach((key, place) => {
    if (!order.includes(key)) order.splice(place && order.indexOf(keys[place - 1]!) + 1, 0, key)
  })
  return { order, hidden: validStoredKeys(hidden, keys) }
}

const sameKeys = (a: readonly string[], b: readonly string[]): boolean =>
  a.length === b.length && a.every((key, place) => key === b[place])

export const isDefaultArrangement = ({ order, hidden }: Arrangement, keys: readonly string[]): boolean =>
  hidden.length === 0 && sameKeys(order, keys)

export const shownKeys = ({ order, hidden }: Arrangement): string[] =>
  order.filter((key) => !hidden.includes(key))

/** Moves a key before another one, or to the end. Like all edits here, returns the same object if nothing changes. */
export function moveBeforeKey<T extends Arrangement>(value: T, key: string, before: string | undefined): T {
  const { order } = value
  if (!order.includes(key) || key === before) return value
  if (before !== undefined && !order.includes(before)) return value
  const moved = order.filter((other) => other !== key)
  moved.splice(before === undefined ? moved.length : moved.indexOf(before), 0, key)
  return sameKeys(moved, order) ? value : { ...value, order: moved }
}

/** The key that will follow `key` if it is dropped at this slot of the listed keys. */
export const keyAtSlot = (listed: readonly string[], key: string, slot: number): string | undefined =>
  listed.filter((other) => other !== key)[slot]

export const hideKey = <T extends Arrangement>(value: T, key: string): T =>
  value.order.includes(key) && !value.hidden.includes(key)
    ? { ...value, hidden: [...value.hidden, key] }
    : value

export const showKey = <T extends Arrangement>(value: T, key: string): T =>
  value.hidden.includes(key) ? { ...value, hidden: value.hidden.filter((other) => other !== key) } : value

export const toggleKey = <T extends Arrangement>(value: T, key: string): T =>
  value.hidden.includes(key) ? showKey(value, key) : hideKey(value, key)

/** Undefined for the usual order, which isn't stored. */
export const arrangementToSave = (value: Arrangement, keys: readonly string[]): Arrangement | undefined =>
  isDefaultArrangement(value, keys) ? undefined : value
