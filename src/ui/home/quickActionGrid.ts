/** How many tiles are in a row, so that as few rows as possible are left with a gap. */
export function quickActionGrid(preferred: number, count: number): { cols: number; lastAlone: boolean } {
  let cols = preferred
  if (preferred !== 2 && count % preferred !== 0) {
    if (count % 3 === 0) cols = 3
    else if (preferred === 3) cols = 2
  }
  return { cols, lastAlone: count % cols === 1 }
}
