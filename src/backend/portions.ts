/**
 * Splits rows into one portion per request, each of at most `mostLetters` characters, unless a single row is longer.
 */
export function portionsOf<Row>(rows: readonly Row[], mostLetters: number): Row[][] {
  const portions: Row[][] = []
  let left = 0
  for (const row of rows) {
    const { length } = JSON.stringify(row)
    if (length > left) {
      portions.push([])
      left = mostLetters
    }
    portions.at(-1)!.push(row)
    left -= length
  }
  return portions
}
