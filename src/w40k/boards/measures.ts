/*
 * Draws measures as lines with a number in a box, working in picture coordinates throughout. All
 * start points are found first; then each measure in turn gets its end, and candidate places for
 * its number are scored until one is free or the list runs out. End pins and placed numbers are
 * collected on the way and avoided by later numbers, so the order of the measures affects the
 * result, and a number once placed stays. Lines, boxes and start pins are returned apart, so that
 * the caller can draw other things between them.
 */
import { withLocalDecimals } from '@/i18n/tr'
import type { BoardView } from './boardView'
import type { LabelBox } from './edgeLabels'
import type { LayoutMeasure } from './records'
import type { Point } from './rings'
import { bigText, rounded } from './svgText'

// Draws the measured distances on a layout, and places each number where it covers nothing else.

export interface MeasureColours {
  board: string
  line: string
  pin: string
}

/**
 * What to consider when drawing measured distances: lines snap to `corners`, and numbers should not cover objectives or
 * labels.
 */
export interface MeasureSurroundings {
  /** Corners of terrain and zones, to which the ends of a measure snap. */
  corners: readonly Point[]
  objectives: readonly Point[]
  labels: readonly LabelBox[]
}

/**
 * In inches. A point further than this from every corner stays where it is.
 */
const SNAP_WITHIN = 0.35
/**
 * Half of the height of 1.75 that chip writes.
 */
const HALF_HEIGHT = 0.875
/**
 * The round marker's radius of 2 plus half of its stroke of 0.3.
 */
const OBJECTIVE_RADIUS = 2.15
const PIN_RADIUS = 0.42

interface Chip {
  x: number
  y: number
  halfWidth: number
}

/** Places to try for the number of a measured line, the best first. On the preferred side of the line, `side` is 1. */
const SPOTS = [1, -1]
  .flatMap((side) =>
    Array.from({ length: 11 }, (_, step) => step / 2 - 2).flatMap((along) =>
      [0, 0.3, 0.6].map((away) => ({
        side,
        along,
        away,
        cost: (along < 0 ? 1 - along : along) + (side < 0 ? 2 : 0) + away * 0.5,
      })),
    ),
  )
  .sort((a, b) => a.cost - b.cost)

export function drawMeasures(
  measures: readonly LayoutMeasure[],
  view: BoardView,
  look: MeasureColours,
  { corners, objectives, labels }: MeasureSurroundings,
): { lines: string; chips: string; startPins: string } {
  const { long, short } = view
  // A start marked dz is taken as given, so that a terrain corner nearby can't pull it off its
  // zone. Having all starts now lets even the first number avoid every start pin.
  const starts = measures.map(({ x, y, dz }) => (dz ? view.at(x, y) : snap(view.at(x, y), corners)))
  const ends: Point[] = []
  const placed: Chip[] = []

  // Adds up penalties for a box centred at x, y; 0 means that the place is free. Covering another
  // number weighs more than covering an objective or a label, and those weigh more than a pin.
  function clashScore(x: number, y: number, halfWidth: number): number {
    const meets = ([cx, cy]: Point, radius: number) => {
      // The distance from the circle's centre to the nearest point of the box, 0 in a direction
      // where the centre lies within it. With a halfWidth of 1.5, a pin 1.8 to the side is 0.3
      // away, less than 0.42, and so counts as covered.
      const dx = Math.max(Math.abs(cx - x) - halfWidth, 0)
      const dy = Math.max(Math.abs(cy - y) - HALF_HEIGHT, 0)
      return dx * dx + dy * dy < radius * radius
    }
    let score = 0
    for (const chip of placed) {
      // 1.9 is the height of a box plus the same gap of 0.15 as between boxes side by side.
      if (Math.abs(chip.x - x) < chip.halfWidth + halfWidth + 0.15 && Math.abs(chip.y - y) < 1.9) score += 3
    }
    for (const objective of objectives) if (meets(objective, OBJECTIVE_RADIUS)) score += 2
    for (const pin of starts) if (meets(pin, PIN_RADIUS)) score += 1
    for (const pin of ends) if (meets(pin, PIN_RADIUS)) score += 1
    for (const label of labels) {
      const covers =
        Math.abs(label.x - x) < label.halfWidth + halfWidth &&
        Math.abs(label.y - y) < label.halfHeight + HALF_HEIGHT
      if (covers) score += 2
    }
    const leaves = (left: number, top: number, right: number, bottom: number) =>
      x - halfWidth < left || x + halfWidth > right || y - HALF_HEIGHT < top || y + HALF_HEIGHT > bottom
    // Reaching into the margin costs little. The second frame is wider than the board, so a box
    // that leaves it fails both tests and gets 4.
    if (leaves(0, 0, short, long)) score += 1
    if (leaves(-2.95, -3.15, short + 3.35, long + 3.75)) score += 3
    return score
  }

  /** Finds the best place for a number near its preferred position. If several are equally good, takes the first. */
  function place([sx, sy]: Point, [zx, zy]: Point, [tx, ty]: Point, halfWidth: number): Chip {
    // If start and end coincide, the 1 avoids a division by zero; the direction is then (0, 0),
    // and every place falls on the start.
    const length = Math.hypot(zx - sx, zy - sy) || 1
    const [ux, uy] = [(zx - sx) / length, (zy - sy) / length]
    // A unit vector at right angles to the line. Places are reckoned as a distance ahead along the
    // line and one aside from it, so the same SPOTS serve lines in any direction.
    const [nx, ny] = [-uy, ux]
    const wantedAlong = (tx - sx) * ux + (ty - sy) * uy
    const wantedAside = (tx - sx) * nx + (ty - sy) * ny
    // Keeps the box off its own line, however close the preferred position is. A horizontal line
    // needs 0.875 + 0.2 = 1.075, a vertical one halfWidth + 0.2.
    const clear = Math.max(Math.abs(wantedAside), Math.abs(nx) * halfWidth + Math.abs(ny) * HALF_HEIGHT + 0.2)
    const wantedSide = wantedAside < 0 ? -1 : 1
    let best: Chip | undefined
    let least = Number.POSITIVE_INFINITY
    for (const { side, along, away } of SPOTS) {
      const ahead = wantedAlong + along
      const aside = (clear + away) * side * wantedSide
      const x = sx + ux * ahead + nx * aside
      const y = sy + uy * ahead + ny * aside
      const score = clashScore(x, y, halfWidth)
      if (score >= least) continue
      best = { x, y, halfWidth }
      least = score
      if (score === 0) break
    }
    // SPOTS isn't empty and scores are finite, so the first place tried has already set this.
    return best!
  }

  const line = ([x1, y1]: Point, [x2, y2]: Point) => {
    const ends = `<line x1="${rounded(x1)}" y1="${rounded(y1)}" x2="${rounded(x2)}" y2="${rounded(y2)}"`
    return (
      `${ends} stroke="${look.board}" stroke-width="0.42" opacity="0.8"/>` +
      `${ends} stroke="${look.pin}" stroke-width="0.16" opacity="0.95"/>`
    )
  }

  const chip = ({ x, y, halfWidth }: Chip, text: string) =>
    `<rect x="${rounded(x - halfWidth)}" y="${rounded(y - HALF_HEIGHT)}" width="${rounded(2 * halfWidth)}" height="1.75" rx="0.45" fill="${look.board}" opacity="0.94" stroke="${look.line}" stroke-width="0.1"/>` +
    bigText(x, y + 0.46, 1.3, 'bold', '#eef2f6', text)

  const pin = ([x, y]: Point) =>
    `<circle cx="${rounded(x)}" cy="${rounded(y)}" r="0.5" fill="${look.board}" opacity="0.9"/>` +
    `<circle cx="${rounded(x)}" cy="${rounded(y)}" r="0.32" fill="${look.pin}" opacity="0.95"/>`

  /** The end point of a measure, with a closing tick if it ends at an edge. */
  function endOf(measure: LayoutMeasure, [sx, sy]: Point): { end: Point; tick: string } {
    if (measure.x2 !== undefined && measure.y2 !== undefined) {
      const end = snap(view.at(measure.x2, measure.y2), corners)
      // Has to happen before place runs for this measure, or its number could cover its own end
      // pin. Ends at an edge get a tick instead of a pin and aren't recorded.
      ends.push(end)
      return { end, tick: '' }
    }
    // The side is the one seen in the picture, so a flip is already included; without an edge, S
    // is used. The end keeps the start's other coordinate, which makes the line meet the edge at a
    // right angle.
    const side = view.sideOf(measure.e ?? 'S')
    const across = side === 'left' || side === 'right'
    const end: Point = across ? [side === 'left' ? 0 : short, sy] : [sx, side === 'top' ? 0 : long]
    const [dx, dy] = across ? [0, 0.7] : [0.7, 0]
    const tick = `<line x1="${rounded(end[0] - dx)}" y1="${rounded(end[1] - dy)}" x2="${rounded(end[0] + dx)}" y2="${rounded(end[1] + dy)}" stroke="${look.pin}" stroke-width="0.2" opacity="0.9"/>`
    return { end, tick }
  }

  let lines = ''
  let chips = ''
  measures.forEach((measure, index) => {
    const start = starts[index]!
    const { end, tick } = endOf(measure, start)
    const text = withLocalDecimals(`${measure.n}"`)
    // Half the box's width, from the text as shown: 10.5 with its inch sign has 5 characters, so
    // (3.2 + 0.9) / 2 = 2.05.
    const spot = place(start, end, view.at(measure.tx, measure.ty), (text.length * 0.64 + 0.9) / 2)
    placed.push(spot)
    lines += line(start, end) + tick
    chips += chip(spot, text)
  })
  // End pins follow all the boxes, so they stay visible even where a number had to cover one.
  return { lines, chips: chips + ends.map(pin).join(''), startPins: starts.map(pin).join('') }
}

/**
 * Compares squared distances, starting from 0.35 squared = 0.1225. The limit shrinks with each
 * nearer corner, so the nearest wins, and the first of equally near ones.
 */
function snap(point: Point, corners: readonly Point[]): Point {
  let nearest = point
  let least = SNAP_WITHIN ** 2
  for (const corner of corners) {
    const distance = (corner[0] - point[0]) ** 2 + (corner[1] - point[1]) ** 2
    if (distance >= least) continue
    nearest = corner
    least = distance
  }
  return nearest
}
