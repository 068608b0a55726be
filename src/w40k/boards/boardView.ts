import type { BoardEdge, TerrainLayout } from './records'
import type { Point, Ring } from './rings'

// The picture shows the board upright: its long side runs down. `flipped` turns it by half a turn.

export const BOARD_MARGIN = { left: 3, top: 3.2, across: 6.4, down: 7 }

const STANDARD_BOARD = [60, 44] as const

export const boardOf = (layout: TerrainLayout): readonly [long: number, short: number] =>
  layout.board ?? STANDARD_BOARD

const aspectOf = ([long, short]: readonly [number, number]) =>
  (short + BOARD_MARGIN.across) / (long + BOARD_MARGIN.down)

/** Width over height of a layout's picture. */
export const layoutAspect = (layout: TerrainLayout): number => aspectOf(boardOf(layout))

export const LAYOUT_ASPECT = aspectOf(STANDARD_BOARD)

export type PictureEdge = 'top' | 'bottom' | 'left' | 'right'

const SIDES: Record<BoardEdge, PictureEdge> = { N: 'top', S: 'bottom', W: 'left', E: 'right' }
const FLIPPED_SIDES: Record<BoardEdge, PictureEdge> = { N: 'bottom', S: 'top', W: 'right', E: 'left' }

export interface BoardView {
  long: number
  short: number
  /** Converts a point of the board to a point of the picture. */
  at: (x: number, y: number) => Point
  ring: (points: Ring) => Ring
  sideOf: (edge: BoardEdge) => PictureEdge
}

export function boardView(layout: TerrainLayout, flipped = false): BoardView {
  const [long, short] = boardOf(layout)
  const at = (x: number, y: number): Point => (flipped ? [short - y, long - x] : [y, x])
  return {
    long,
    short,
    at,
    ring: (points) => points.map(([x, y]) => at(x, y)),
    sideOf: (edge) => (flipped ? FLIPPED_SIDES : SIDES)[edge],
  }
}
