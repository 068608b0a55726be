/** Remembers what follows from a record alone, for as long as the record lives. */
export function remember<R extends object, T>(derive: (record: R) => T): (record: R) => T {
  const known = new WeakMap<R, T>()
  return (record) => {
    let value = known.get(record)
    if (value === undefined && !known.has(record)) {
      value = derive(record)
      known.set(record, value)
    }
    return value as T
  }
}
