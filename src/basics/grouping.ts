/** Groups the items by key, in the order in which the keys first appear; items without a key are left out. */
export function groupBy<T, K>(items: Iterable<T>, keyOf: (item: T) => K | undefined): Map<K, T[]> {
  const groups = new Map<K, T[]>()
  for (const item of items) {
    const key = keyOf(item)
    if (key === undefined) continue
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return groups
}

/** The items without duplicates: of those with the same `key`, only the first. */
export function distinctBy<T>(list: readonly T[], key: (item: T) => unknown): T[] {
  const first = new Map<unknown, T>()
  for (const item of list) {
    const answer = key(item)
    const id = typeof answer === 'string' ? answer : JSON.stringify(answer)
    if (!first.has(id)) first.set(id, item)
  }
  return [...first.values()]
}

/** The first item, the one that `next` returns for it, and so on. Stops before an item would be repeated. */
export function chainFrom<T>(first: T, next: (item: T) => T | undefined): T[] {
  const chain = new Set([first])
  for (let item = next(first); item !== undefined && !chain.has(item); item = next(item)) chain.add(item)
  return [...chain]
}
