import { isSameJson } from '@/basics/fields'
import type { Battle } from './battle'

// Caches for queries, kept from one state of the battle to the next.

/** Caches the last result for as long as its inputs stay the same. */
export function memoizeLast<T>(
  make: (battle: Battle) => T,
  inputsOf: (battle: Battle) => readonly unknown[],
) {
  let last: { inputs: readonly unknown[]; value: T } | undefined
  return (battle: Battle): T => {
    const inputs = inputsOf(battle)
    if (!last?.inputs.every((input, at) => input === inputs[at])) last = { inputs, value: make(battle) }
    return last.value
  }
}

/**
 * Reuses the previous object for each row whose content hasn't changed, so that screens re-render only the changed
 * ones. If no row has changed, the list itself is reused too.
 */
export function reuseEqualRows<Row>(make: (battle: Battle) => readonly Row[], keyOf: (row: Row) => string) {
  let last: ReadonlyMap<string, Row> = new Map()
  let kept: Row[] = []
  return (battle: Battle): Row[] => {
    const rows = make(battle).map((row) => {
      const before = last.get(keyOf(row))
      return before && isSameJson(before, row) ? before : row
    })
    if (rows.length === kept.length && rows.every((row, at) => row === kept[at])) return kept
    last = new Map(rows.map((row) => [keyOf(row), row]))
    kept = rows
    return rows
  }
}
