/** Lays fields over a record; what is undefined then goes. */
export function withFields<T extends object>(record: T, fields: Partial<T> = {}): T {
  const entries = Object.entries({ ...record, ...fields }).filter(([, value]) => value !== undefined)
  return Object.fromEntries(entries) as T
}
