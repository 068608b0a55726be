import { KOTC } from '@/w40k/lists/formats/kotc'
import type { BoardObjective, ObjectiveKind } from './records'
import type { Point, Ring } from './rings'

/**
 * The arena of King of the Colosseum. Positions are in inches from the top left, with y pointing down; angles are in
 * degrees from +x towards +y. The attacker sits at the top.
 */
export const ARENA = {
  size: KOTC.boardInches,
  zone: KOTC.deploymentInches,
  wallRadius: 14,
  wallThick: 0.9,
  /** Half the angle that each of the four wall arcs spans. */
  arcHalf: 30,
  /** Half the width of the gap in a home wall, measured along the wall. */
  homeGap: 1.2,
  /** Footprint of an objective at a wall: a half disc with this radius. */
  footprint: 3,
  markerOut: 1.8,
  centre: 3.5,
  /** Distance from the middle of the board to the inner corner of a ruin, along x and y. */
  ruinCorner: [3.5, 4],
  ruinSize: [6, 4],
  ruinLeg: 6,
  /** How much of `ruinLeg` is light terrain. */
  ruinLight: 2,
  ruinThick: 0.5,
  cornerFromEdge: 3.2,
  cornerLong: 6,
  cornerShort: 1.75,
  cornerThick: 0.5,
} as const

export type ArenaGeometry = { readonly [Field in keyof typeof ARENA]: ArenaField<(typeof ARENA)[Field]> }
type ArenaField<T> = T extends readonly unknown[] ? readonly [number, number] : number

export const ARENA_VIEW = { x: -3, y: -3.2, width: 42, height: 42.4 }
export const ARENA_ASPECT = ARENA_VIEW.width / ARENA_VIEW.height

export type ArenaSide = 'A' | 'D'

export interface ArenaObjectivePoint {
  id: string
  kind: ObjectiveKind
  side?: ArenaSide
  x: number
  y: number
}

export function arenaObjectivePoints(arena: ArenaGeometry = ARENA): ArenaObjectivePoint[] {
  const c = arena.size / 2
  const d = arena.wallRadius + arena.markerOut
  return [
    { id: 'arena-home-a', kind: 'h', side: 'A', x: c, y: c - d },
    { id: 'arena-exp-w', kind: 'e', x: c - d, y: c },
    { id: 'arena-centre', kind: 'c', x: c, y: c },
    { id: 'arena-exp-e', kind: 'e', x: c + d, y: c },
    { id: 'arena-home-d', kind: 'h', side: 'D', x: c, y: c + d },
  ]
}

export const arenaObjectives = (arena: ArenaGeometry = ARENA): BoardObjective[] =>
  arenaObjectivePoints(arena).map(({ id, kind, x, y }) => ({
    id,
    kind,
    leftPct: ((x - ARENA_VIEW.x) / ARENA_VIEW.width) * 100,
    topPct: ((y - ARENA_VIEW.y) / ARENA_VIEW.height) * 100,
  }))

export const toRadians = (degrees: number): number => (degrees * Math.PI) / 180
export const toDegrees = (angle: number): number => (angle * 180) / Math.PI

export const polar = (c: number, r: number, a: number): Point => [
  c + r * Math.cos(toRadians(a)),
  c + r * Math.sin(toRadians(a)),
]

export const rect = (x1: number, y1: number, x2: number, y2: number): Ring => {
  const [left, right, top, bottom] = [Math.min(x1, x2), Math.max(x1, x2), Math.min(y1, y2), Math.max(y1, y2)]
  return [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ]
}

function arcBand(c: number, r: number, thick: number, from: number, to: number): Ring {
  const segments = Math.max(6, Math.ceil(Math.abs(to - from) / 2.5))
  const angles = Array.from({ length: segments + 1 }, (_, i) => from + ((to - from) * i) / segments)
  return [
    ...angles.map((a) => polar(c, r + thick / 2, a)),
    ...angles.reverse().map((a) => polar(c, r - thick / 2, a)),
  ]
}

/** A half disc whose straight side touches a circle and which bulges outwards. */
export function halfDisc(c: number, r: number, angle: number, radius: number): Ring {
  const [x, y] = polar(c, r, angle)
  return Array.from({ length: 29 }, (_, step) => {
    const a = toRadians(angle - 90 + (180 * step) / 28)
    return [x + radius * Math.cos(a), y + radius * Math.sin(a)]
  })
}

export interface ArenaWall {
  id: string
  mid: number
  /** The side whose home wall this is. Only home walls have a gap. */
  side?: ArenaSide
}

export const ARENA_WALLS: readonly ArenaWall[] = [
  { id: 'wall-top', mid: -90, side: 'A' },
  { id: 'wall-bottom', mid: 90, side: 'D' },
  { id: 'wall-left', mid: 180 },
  { id: 'wall-right', mid: 0 },
]

const CORNERS = [
  ['nw', -1, -1],
  ['ne', 1, -1],
  ['sw', -1, 1],
  ['se', 1, 1],
] as const

interface Piece {
  id: string
  ring: Ring
}

export interface ArenaPieces {
  centre: number
  dense: Piece[]
  light: Piece[]
  gaps: Piece[]
  footprints: (Piece & { mid: number; home: boolean; side?: ArenaSide })[]
  ruins: { id: string; plate: Ring; floor: Ring }[]
}

/** Half the angle that the gap in a player's home wall spans, in degrees, seen from the centre of the board. */
export const gapAngle = ({ homeGap, wallRadius }: ArenaGeometry): number => toDegrees(homeGap / wallRadius)

export function arenaPieces(arena: ArenaGeometry = ARENA): ArenaPieces {
  const { size, wallRadius, wallThick, arcHalf } = arena
  const c = size / 2
  const gap = gapAngle(arena)
  const pieces: ArenaPieces = { centre: c, dense: [], light: [], gaps: [], footprints: [], ruins: [] }

  for (const { id, mid, side } of ARENA_WALLS) {
    const arc = (from: number, to: number, thick = wallThick) =>
      arcBand(c, wallRadius, thick, mid + from, mid + to)
    if (side) {
      pieces.dense.push(
        { id: `${id}-1`, ring: arc(-arcHalf, -gap) },
        { id: `${id}-2`, ring: arc(gap, arcHalf) },
      )
      pieces.gaps.push({ id: `${id}-gap`, ring: arc(-gap, gap, wallThick / 2) })
    } else {
      pieces.dense.push({ id, ring: arc(-arcHalf, arcHalf) })
    }
    const ring = halfDisc(c, wallRadius + wallThick / 2, mid, arena.footprint)
    pieces.footprints.push({ id: `${id}-objective`, ring, mid, home: !!side, ...(side && { side }) })
  }

  for (const [corner, sx, sy] of CORNERS) {
    const id = `ruin-${corner}`
    const t = arena.ruinThick
    const [width, depth] = arena.ruinSize
    const [x0, y0] = [c + sx * arena.ruinCorner[0], c + sy * arena.ruinCorner[1]]
    const [x1, y1] = [x0 + sx * width, y0 + sy * depth]
    const yl = y0 + sy * (arena.ruinLeg - arena.ruinLight)
    const wall: Ring = [
      [x1, y0],
      [x0, y0],
      [x0, yl],
      [x0 + sx * t, yl],
      [x0 + sx * t, y0 + sy * t],
      [x1, y0 + sy * t],
    ]
    pieces.ruins.push({
      id,
      plate: rect(x0, y0, x1, y1),
      floor: rect(x0, y0, x0 + sx * width * 0.62, y0 + sy * depth * 0.7),
    })
    pieces.dense.push({ id: `${id}-wall`, ring: wall })
    pieces.light.push({ id: `${id}-leg`, ring: rect(x0, yl, x0 + sx * t, y0 + sy * arena.ruinLeg) })
  }

  for (const [corner, sx, sy] of CORNERS) {
    const id = `corner-${corner}`
    const t = arena.cornerThick
    const xe = sx < 0 ? 0 : size
    const yw = (sy < 0 ? 0 : size) - sy * arena.cornerFromEdge
    const xi = xe - sx * arena.cornerLong
    const stubEnd = yw + sy * (t / 2 + arena.cornerShort)
    pieces.dense.push({ id: `${id}-long`, ring: rect(xe, yw - t / 2, xi, yw + t / 2) })
    pieces.light.push({ id: `${id}-short`, ring: rect(xi + sx * t, yw + (sy * t) / 2, xi, stubEnd) })
  }
  return pieces
}
