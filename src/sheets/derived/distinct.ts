/** The first of those that answer the same to `key`. */
export function distinctBy<T>(list: readonly T[], key: (item: T) => unknown): T[] {
  const first = new Map<unknown, T>()
  for (const item of list) {
    const answer = key(item)
    const id = typeof answer === 'string' ? answer : JSON.stringify(answer)
    if (!first.has(id)) first.set(id, item)
  }
  return [...first.values()]
}
