import { isSame } from '@/basics/fields'
import type { Battle } from './battle'

/** What views keep from one state of the battle to the next. */

/** The last answer, for as long as what it was made of stays the same. */
export function keepLast<T>(make: (battle: Battle) => T, inputsOf: (battle: Battle) => readonly unknown[]) {
  let last: { inputs: readonly unknown[]; value: T } | undefined
  return (battle: Battle): T => {
    const inputs = inputsOf(battle)
    if (!last?.inputs.every((input, at) => input === inputs[at])) last = { inputs, value: make(battle) }
    return last.value
  }
}

/**
 * Rows of which each stays the same record while it says the same, so that screens draw only those that changed; while
 * all do, the list stays the same, too.
 */
export function keepRows<Row>(make: (battle: Battle) => readonly Row[], keyOf: (row: Row) => string) {
  let last: ReadonlyMap<string, Row> = new Map()
  let kept: Row[] = []
  return (battle: Battle): Row[] => {
    const rows = make(battle).map((row) => {
      const before = last.get(keyOf(row))
      return before && isSame(before, row) ? before : row
    })
    if (rows.length === kept.length && rows.every((row, at) => row === kept[at])) return kept
    last = new Map(rows.map((row) => [keyOf(row), row]))
    kept = rows
    return rows
  }
}
