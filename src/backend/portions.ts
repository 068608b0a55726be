/** Rows that go into one request each: of so many letters, unless a single row has more. */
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
