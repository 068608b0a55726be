/** Merges fields into a record; those that are undefined are removed. */
export function withFields<T extends object>(record: T, fields: Partial<T> = {}): T {
  const entries = Object.entries({ ...record, ...fields }).filter(([, value]) => value !== undefined)
  return Object.fromEntries(entries) as T
}

/** The list or map, unless it is empty. */
export const unlessEmpty = <T extends object>(value: T | undefined): T | undefined =>
  value && Object.keys(value).length > 0 ? value : undefined

/**
 * Creates a record from all its fields: even optional ones have to be named, so that the compiler reports a forgotten
 * one. Undefined fields are removed.
 */
export const exhaustiveRecord = <T extends object>(fields: { [K in keyof Required<T>]: T[K] }): T =>
  withFields(fields as T)

/** Whether two plain values have the same content. */
export const isSameJson = (one: unknown, other: unknown): boolean =>
  one === other || JSON.stringify(one) === JSON.stringify(other)
