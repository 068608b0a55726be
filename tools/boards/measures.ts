/*
 * Works out the lines of measurement for a layout and a place for the number on each. Lines come
 * from the depths of the deployment zones or the gap between them, and from the terrain: from
 * printed points if there are some, else from the corners of the plates. As the two halves of a
 * board match, terrain lines are thinned to one of each pair. The numbers are placed last, one
 * after another, each avoiding those before it.
 */
import { boardOf } from '@/w40k/boards/boardView'
import { plateOutline } from '@/w40k/boards/layoutSvg'
import type { BoardEdge, DeploymentZone, LayoutMeasure, TerrainLayout } from '@/w40k/boards/records'
import type { Point } from '@/w40k/boards/rings'

// The distances that a layout shows, worked out from where its pieces and zones lie.

export interface EdgeMeasure {
  /**
   * The point that is measured from, in the app's coordinates; `e` is the edge that is measured
   * to.
   */
  x: number
  y: number
  e: BoardEdge
}

type Line = Omit<LayoutMeasure, 'tx' | 'ty'>
type Board = readonly [long: number, short: number]

/**
 * Rounds to the nearest quarter inch: 7.13 becomes 7.25.
 */
const quarters = (inches: number) => Math.round(inches * 4) / 4

const distanceToEdge = ({ x, y, e }: EdgeMeasure, [long, short]: Board) =>
  e === 'N' ? x : e === 'S' ? long - x : e === 'W' ? y : short - y

export function measuresOf(layout: TerrainLayout, printed: readonly EdgeMeasure[]): LayoutMeasure[] {
  const board = boardOf(layout)
  const zones = [...layout.dz.flatMap((zone) => depthsOf(zone, board)), ...gapBetweenZones(layout.dz)]
  // Printed points replace the plates altogether. Without them, plates fill up what the zones
  // leave of 12 lines.
  const wanted = printed.length ? onceForEachPair(printed, board) : fromPlates(layout, 12 - zones.length)
  const pieces = wanted.map((line): Line => ({ n: quarters(distanceToEdge(line, board)), ...line }))
  return withNumbers([...zones, ...pieces], layout)
}

/** How deep a deployment zone is. A zone with steps has several depths. */
function depthsOf({ w, p, edge }: DeploymentZone, board: Board): Line[] {
  const [long, short] = board
  const sides = p.map((from, index) => [from, p[(index + 1) % p.length]!] as const)
  // Names the board edge on which a side of the zone lies, or gives undefined for a side inside
  // the board.
  const alongBoard = ([[ax, ay], [bx, by]]: (typeof sides)[number]) =>
    ax === bx
      ? ax === 0
        ? 'N'
        : ax === long
          ? 'S'
          : undefined
      : ay !== by
        ? undefined
        : ay === 0
          ? 'W'
          : ay === short
            ? 'E'
            : undefined
  const lengthOf = ([[ax, ay], [bx, by]]: (typeof sides)[number]) => Math.hypot(bx - ax, by - ay)
  // Without a given edge, a zone belongs to the one that its longest outer side lies on. Such a
  // zone must have a side on the board's edge, since `reduce` fails on an empty list.
  const own =
    edge ?? alongBoard(sides.filter(alongBoard).reduce((a, b) => (lengthOf(b) > lengthOf(a) ? b : a)))!
  // Zones with more than 8 corners have an arc, and `gapBetweenZones` measures those.
  if (p.length > 8) return []
  const down = own === 'N' || own === 'S'
  // Keeps the front sides: those inside the board that run parallel to the zone's own edge. The
  // stepped zone of the patrol map CP-C has two, at 6 and 10 inches.
  return sides
    .filter((side) => !alongBoard(side) && side[0][down ? 0 : 1] === side[1][down ? 0 : 1])
    .map(([from, to]) => {
      // Draw the measuring line an inch from the board's edge, where there is little terrain.
      const along = down ? 1 : 0
      const reach = down ? short : long
      const [low, high] = [Math.min(from[along], to[along]), Math.max(from[along], to[along])]
      // A front across the whole board would put both zones' lines at the same end, so the
      // defender's goes to the far end and the other's to the near one.
      const at = high === reach && (low > 0 || w === 'D') ? high - 1 : low + 1
      const [x, y] = down ? [from[0], at] : [at, from[1]]
      const line = { x, y, e: own }
      return { n: quarters(distanceToEdge(line, board)), ...line, dz: true }
    })
}

/** The gap between two deployment zones that leave a circle free in the middle. */
function gapBetweenZones([one, other]: readonly DeploymentZone[]): Line[] {
  if (!one || !other || one.p.length <= 8) return []
  // The circle has a radius of 9 inches around the middle of a board of 60 by 44; the tolerance
  // allows for rounded corners.
  const arc = one.p.filter(([x, y]) => Math.abs(Math.hypot(x - 30, y - 22) - 9) < 0.1)
  const [x, y] = arc[Math.floor(arc.length / 2)]!
  // The opposite point through the middle, so the gap comes to about 18 inches.
  const [x2, y2] = [60 - x, 44 - y]
  return [{ n: quarters(Math.hypot(x2 - x, y2 - y)), x, y, x2, y2 }]
}

const apart = (a: { x: number; y: number }, b: { x: number; y: number }) => Math.hypot(a.x - b.x, a.y - b.y)

/**
 * Keeps only one of each two matching measurements, since both halves of a board are alike. Prefers the one that is
 * farther from the measurements kept so far.
 */
function onceForEachPair(lines: readonly EdgeMeasure[], [long, short]: Board): EdgeMeasure[] {
  const chosen: EdgeMeasure[] = []
  const left = [...lines]
  while (left.length) {
    const { x, y } = left[0]!
    const twin = { x: long - x, y: short - y }
    // Removes all lines that start within 0.2 inches of the place, and returns one for each edge.
    // The loop ends because the first line left is always among those removed.
    const takeAt = (place: { x: number; y: number }) => {
      const there = left.filter((line) => apart(line, place) < 0.2)
      for (const line of there) left.splice(left.indexOf(line), 1)
      return there.filter((line, index) => there.findIndex(({ e }) => e === line.e) === index)
    }
    const [here, there] = [takeAt({ x, y }), takeAt(twin)]
    // The cap of 99 also covers the start, when nothing is chosen yet: both places then have equal
    // room, and `here` wins.
    const room = (place: { x: number; y: number }) =>
      Math.min(99, ...chosen.map((line) => apart(line, place)))
    // The twin is taken only if it has at least as many lines, so no edge is lost for the sake of
    // room.
    chosen.push(...(there.length >= here.length && room(twin) > room({ x, y }) ? there : here))
  }
  return chosen
}

/**
 * Measures from the outer corner of each terrain plate, the footprint on which terrain stands, to the two nearest edges
 * of the board.
 */
function fromPlates(layout: TerrainLayout, count: number): EdgeMeasure[] {
  const board = boardOf(layout)
  const lines = layout.areas.map((plate): EdgeMeasure[] => {
    const middle = { x: plate.x, y: plate.y }
    const along: BoardEdge = middle.x <= board[0] / 2 ? 'N' : 'S'
    const across: BoardEdge = middle.y <= board[1] / 2 ? 'W' : 'E'
    // The outer corner has the smallest sum of distances to the two edges. The margin of 0.01
    // keeps rounding from deciding between equal corners.
    const [x, y] = plateOutline(plate).reduce((best, point) => {
      const cost = ([px, py]: Point) =>
        distanceToEdge({ x: px, y: py, e: along }, board) + distanceToEdge({ x: px, y: py, e: across }, board)
      return cost(point) < cost(best) - 0.01 ? point : best
    })
    const corner = { x: Number(x.toFixed(2)), y: Number(y.toFixed(2)) }
    return [
      { ...corner, e: along },
      { ...corner, e: across },
    ]
  })
  return onceForEachPair(lines.flat(), board).slice(0, count)
}

const HALF_HEIGHT = 0.875

/** Finds a place for each number where it covers nothing important. Works in portrait, as the board is shown. */
function withNumbers(lines: readonly Line[], layout: TerrainLayout): LayoutMeasure[] {
  const [long, short] = boardOf(layout)
  // Swaps x and y for portrait: the first number now runs across the short side, the second down
  // the long one.
  const segments = lines.map((line): readonly [Point, Point] => {
    const end: Point =
      line.x2 !== undefined && line.y2 !== undefined
        ? [line.y2, line.x2]
        : line.e === 'W' || line.e === 'E'
          ? [line.e === 'W' ? 0 : short, line.x]
          : [line.y, line.e === 'N' ? 0 : long]
    return [[line.y, line.x], end]
  })
  const chips: { x: number; y: number; half: number }[] = []

  // Adds up penalties for a number centred on this spot. Covering another number costs most, then
  // an objective, leaving the board, an icon, the start of a line and crossing another line. A
  // number may lie near its own line, so only that line's start counts.
  function costOf(x: number, y: number, half: number, own: number): number {
    // The distance from a point to the number's box, which is 0 inside the box.
    const gap = (px: number, py: number) =>
      Math.hypot(Math.max(Math.abs(px - x) - half, 0), Math.max(Math.abs(py - y) - HALF_HEIGHT, 0))
    let cost = 0
    for (const chip of chips) {
      if (Math.abs(chip.x - x) < chip.half + half + 0.3 && Math.abs(chip.y - y) < 2) cost += 100
    }
    for (const { x: down, y: across } of layout.objectives) if (gap(across, down) < 2.3) cost += 60
    for (const { x: down, y: across } of layout.icons ?? []) if (gap(across, down) < 1.2) cost += 40
    segments.forEach(([from, to], index) => {
      if (gap(...from) < 0.5) cost += 20
      if (index === own) return
      const crossed = Array.from({ length: 60 }, (_, step) => step / 59).some(
        (share) => gap(from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share) < 0.1,
      )
      if (crossed) cost += 15
    })
    if (x - half < 0 || x + half > short || y - HALF_HEIGHT < 0 || y + HALF_HEIGHT > long) cost += 50
    return cost
  }

  return lines.map((line, index) => {
    const [[sx, sy], [zx, zy]] = segments[index]!
    const length = Math.hypot(zx - sx, zy - sy)
    const [ux, uy] = [(zx - sx) / length, (zy - sy) / length]
    // Estimates the width from the characters: 7.25" has five, so half the width is (5 × 0.64 +
    // 0.9) / 2 = 2.05.
    const half = (`${line.n}"`.length * 0.64 + 0.9) / 2
    // Moves the number just clear of its line: by half its width beside a vertical line, by half
    // its height beside a horizontal one, and by a little more for slanted ones.
    const aside = Math.abs(uy) * half + Math.abs(ux) * HALF_HEIGHT + 0.22
    let best = { x: sx, y: sy, cost: Number.POSITIVE_INFINITY }
    // The lower bound of 1 gives even a very short line two spots to try on each side.
    for (let along = 0.5; along <= Math.max(1, length - 0.5); along += 0.5) {
      for (const side of [1, -1]) {
        const [x, y] = [sx + ux * along - uy * aside * side, sy + uy * along + ux * aside * side]
        // Half a point for each inch from the preferred spot, 3 inches along or the middle of a
        // line shorter than 6, settles the choice between otherwise equal spots.
        const cost = costOf(x, y, half, index) + Math.abs(along - Math.min(3, length / 2)) * 0.5
        if (cost < best.cost) best = { x, y, cost }
      }
    }
    chips.push({ x: best.x, y: best.y, half })
    // Swaps the axes back to those of the record.
    return { ...line, tx: Number(best.y.toFixed(2)), ty: Number(best.x.toFixed(2)) }
  })
}
