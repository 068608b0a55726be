import { dataVersion } from '@/w40k/data/registry'

/**
 * Remembers what is derived from a record and the installed game data, as long as both stay as they are.
 * Records are never changed in place, so nobody has to empty this.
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
