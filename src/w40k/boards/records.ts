import type { Point, Ring } from './rings'
import type { SculptRole } from './terrainArt'

/** Inches: x runs along the board's long side, y along its short one. */

/** Edges of the board: N is x = 0, S the other end, W is y = 0, E the other side. */
export type Edge = 'N' | 'S' | 'E' | 'W'

/** Lays the picture of a piece, in fractions of its width and height, on the board. */
export type Pose = readonly [a: number, b: number, c: number, d: number, e: number, f: number]

export type PlateClass = 'r7x11' | 'p8x11' | 'r6x4' | 'r10x2' | 'r6x2'

/** How the plates around a mark count: as one terrain area or each as its own. */
export type AreaKind = 'single' | 'separate'

/** The shape of a terrain piece, seen from above. */
export interface TerrainCasting {
  role: 'plate' | SculptRole
  class?: PlateClass | 'patrol'
  outline?: Ring
  /** The piece in several rings. */
  outlines?: readonly Ring[]
}

export interface Zone {
  /** Attacker or defender. */
  w: 'A' | 'D'
  p: Ring
  /** Where its label stands; absent: along its longest side. */
  edge?: Edge
}

export interface Plate {
  t: PlateClass
  x: number
  y: number
  /** Degrees from the x axis towards the y axis. */
  a: number
  light: 0 | 1
  /** Plates of one terrain feature share it. */
  area: string
  areas?: AreaKind
  hash: string
  m: Pose
  /** An outline of its own in place of the casting's. */
  slab?: Ring
}

export interface Sculpt {
  r: SculptRole
  hash: string
  m: Pose
  area: string
  label?: string
}

/** Home, central, expansion. */
export type ObjectiveKind = 'h' | 'c' | 'e'

export interface LayoutObjective {
  id: string
  k: ObjectiveKind
  side?: 'A' | 'D'
  x: number
  y: number
}

/** A distance in inches, from a point to an edge or to another point. */
export interface Measure {
  n: number
  x: number
  y: number
  e?: Edge
  x2?: number
  y2?: number
  /** Where its number should stand. */
  tx: number
  ty: number
  /** It starts at a deployment zone's corner. */
  dz?: true
}

export interface TerrainLayout {
  id: string
  /** The codes of the two dispositions. */
  m: readonly [string, string]
  v: 'A' | 'B' | 'C'
  /** Page of the printed layout, where known. */
  page?: number
  /** Absent: 60 by 44. */
  board?: readonly [long: number, short: number]
  dz: readonly Zone[]
  areas: readonly Plate[]
  sculpts: readonly Sculpt[]
  objectives: readonly LayoutObjective[]
  dims: readonly Measure[]
  icons?: readonly { k: AreaKind; x: number; y: number }[]
  /** The line between the territories, where it is no centre line of the board. */
  territory?: { pts: readonly Point[] }
}

/** An objective's place over the picture, in percent of its width and height. */
export interface BoardObjective {
  id: string
  kind: ObjectiveKind
  leftPct: number
  topPct: number
}
