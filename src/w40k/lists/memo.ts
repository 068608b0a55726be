import { dataVersion } from '@/w40k/data/registry'

/**
 * Caches a value derived from a record and the installed game data until either changes. Records are never changed in
 * place, so the cache needs no clearing.
 */
export function memoByRecord<R extends object, T>(derive: (record: R) => T): (record: R) => T {
  const known = new WeakMap<R, { version: number; value: T }>()
  return (record) => {
    const version = dataVersion()
    let entry = known.get(record)
    if (entry?.version !== version) {
      entry = { version, value: derive(record) }
      known.set(record, entry)
    }
    return entry.value
  }
}
