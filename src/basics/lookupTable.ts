/**
 * A table for looking up names from an untrusted source: unlike a plain object, it inherits no keys such as
 * "constructor".
 */
export function lookupTable<T>(entries: Iterable<readonly [string, T]>): Readonly<Record<string, T>> {
  const table: Record<string, T> = Object.create(null)
  for (const [key, value] of entries) table[key] = value
  return table
}
