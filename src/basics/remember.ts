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

/** As `remember`, for what follows from two records. */
export function rememberPair<A extends object, B extends object, T>(
  derive: (first: A, second: B) => T,
): (first: A, second: B) => T {
  const bySecond = remember((first: A) => remember((second: B) => derive(first, second)))
  return (first, second) => bySecond(first)(second)
}

/** As `remember`, for what follows from a text: the same ones come up all the time while lists are drawn. */
export function rememberText<T>(derive: (text: string) => T): (text: string) => T {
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
