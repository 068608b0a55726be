/** Caches a value that depends on a record alone, for as long as the record exists. */
export function memoize<R extends object, T>(derive: (record: R) => T): (record: R) => T {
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

/** Like `memoize`, for a value that depends on two records. */
export function memoizePair<A extends object, B extends object, T>(
  derive: (first: A, second: B) => T,
): (first: A, second: B) => T {
  const bySecond = memoize((first: A) => memoize((second: B) => derive(first, second)))
  return (first, second) => bySecond(first)(second)
}

/**
 * Like `memoize`, for a value that depends on a text: the same texts are needed all the time while lists are rendered.
 */
export function memoizeText<T>(derive: (text: string) => T): (text: string) => T {
  const known = new Map<string, T>()
  return (text) => {
    let value = known.get(text)
    if (value === undefined && !known.has(text)) {
      value = derive(text)
      known.set(text, value)
    }
    return value as T
  }
}
