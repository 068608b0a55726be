import { type BoardView, boardView, type PictureEdge } from './boardView'
import type { DeploymentZone, TerrainLayout } from './records'
import { bigText, fitEdgeLabel, rounded, xmlText } from './svgText'

export interface LabelBox {
  x: number
  y: number
  halfWidth: number
  halfHeight: number
}

const ON_EDGE = 0.01
const SIZE = 2.1

/** The side of the board that the zone runs along, and the middle of the zone there. */
function edgeOf(zone: DeploymentZone, view: BoardView): { side: PictureEdge; middle: number } {
  const { long, short } = view
  const points = view.ring(zone.p)
  const lies: Record<PictureEdge, (x: number, y: number) => boolean> = {
    top: (_, y) => y <= ON_EDGE,
    bottom: (_, y) => y >= long - ON_EDGE,
    left: (x) => x <= ON_EDGE,
    right: (x) => x >= short - ON_EDGE,
  }
  const run = (side: PictureEdge) => {
    const along = side === 'top' || side === 'bottom' ? 0 : 1
    return points.reduce((sum, point, index) => {
      const next = points[(index + 1) % points.length]!
      return lies[side](...point) && lies[side](...next) ? sum + Math.abs(next[along] - point[along]) : sum
    }, 0)
  }
  const longest = (...sides: PictureEdge[]) =>
    sides.reduce((best, side) => (run(side) > run(best) ? side : best))

  let side = zone.edge ? view.sideOf(zone.edge) : longest('top', 'bottom', 'left', 'right')
  if (!zone.edge && (side === 'left' || side === 'right')) {
    // Prefer a horizontal label, which is easier to read.
    const level = longest('top', 'bottom')
    if (run(level) >= 10 && run(level) >= 0.7 * run(side)) side = level
  }
  const upright = side === 'top' || side === 'bottom'
  const there = points.filter((point) => lies[side](...point)).map((point) => point[upright ? 0 : 1])
  const middle = there.length ? (Math.min(...there) + Math.max(...there)) / 2 : (upright ? short : long) / 2
  return { side, middle }
}

/** Whose edge is at the top of the picture. Undefined if the players face each other from the long sides. */
export function topEdgeOf(layout: TerrainLayout, flipped: boolean): DeploymentZone['w'] | undefined {
  const view = boardView(layout, flipped)
  return layout.dz.find((zone) => edgeOf(zone, view).side === 'top')?.w
}

/** The name at a player's edge of the table, and the room that it takes. */
export function edgeLabel(
  zone: DeploymentZone,
  view: BoardView,
  text: string,
  colour: string,
  board: string,
): { svg: string; box: LabelBox } {
  const { side, middle } = edgeOf(zone, view)
  const level = side === 'top' || side === 'bottom'
  const [lo, hi] = level ? [-2.8, view.short + 3.2] : [0.2, view.long - 0.2]
  const { size, halfW, mid } = fitEdgeLabel(text, SIZE, middle, lo, hi)
  const chipAt = (x: number, y: number) =>
    `<rect x="${rounded(x - halfW)}" y="${rounded(y - 1.9)}" width="${rounded(2 * halfW)}" height="2.4" rx="0.6" fill="${board}" opacity="0.82"/>` +
    bigText(x, y, size, 'bold', colour, xmlText(text))

  if (level) {
    const y = side === 'top' ? -1 : view.long + 2.4
    return { svg: chipAt(mid, y), box: { x: mid, y: y - 0.7, halfWidth: halfW, halfHeight: 1.5 } }
  }
  const [x, turn] = side === 'left' ? [-0.7, -90] : [view.short + 0.9, 90]
  return {
    svg: `<g transform="rotate(${turn} ${rounded(x)} ${rounded(mid)})">${chipAt(x, mid)}</g>`,
    box: { x, y: mid, halfWidth: 1.5, halfHeight: halfW },
  }
}
