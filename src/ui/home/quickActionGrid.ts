/**
 * Adjusts the preferred number of columns to avoid a gap in the last row of tiles. `lastAlone`: that row has only one
 * tile.
 */
export function quickActionGrid(preferred: number, count: number): { cols: number; lastAlone: boolean } {
  let cols = preferred
  if (preferred !== 2 && count % preferred !== 0) {
    if (count % 3 === 0) cols = 3
    else if (preferred === 3) cols = 2
  }
  return { cols, lastAlone: count % cols === 1 }
}
