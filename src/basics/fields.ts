/** Lays fields over a record; what is undefined then goes. */
export function withFields<T extends object>(record: T, fields: Partial<T> = {}): T {
  const entries = Object.entries({ ...record, ...fields }).filter(([, value]) => value !== undefined)
  return Object.fromEntries(entries) as T
}

/** The list or map, unless it is empty. */
export const unlessEmpty = <T extends object>(value: T | undefined): T | undefined =>
  value && Object.keys(value).length > 0 ? value : undefined

/** A record whose every field is named, so that the compiler tells of a forgotten one; what is undefined goes. */
export const everyField = <T extends object>(fields: { [K in keyof Required<T>]: T[K] }): T =>
  withFields(fields as T)

/** Whether two values of plain records say the same. */
export const isSame = (one: unknown, other: unknown): boolean =>
  one === other || JSON.stringify(one) === JSON.stringify(other)
