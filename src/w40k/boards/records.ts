import type { Point, Ring } from './rings'
import type { WallOrObstacle } from './terrainArt'

// All lengths are in inches. x runs along the board's long side, y along its short one.

/** Edges of the board. N: x = 0, S: the opposite end; W: y = 0, E: the opposite side. */
export type BoardEdge = 'N' | 'S' | 'E' | 'W'

/** Affine transform that places a piece on the board, from fractions of the piece's width and height. */
export type Pose = readonly [a: number, b: number, c: number, d: number, e: number, f: number]

export type TerrainPlateType = 'r7x11' | 'p8x11' | 'r6x4' | 'r10x2' | 'r6x2'

/**
 * Whether two terrain plates that touch form one terrain area together, or one each. A plate is the footprint on which
 * terrain stands.
 */
export type AreaKind = 'single' | 'separate'

/** The shape of a terrain piece, seen from above. */
export interface TerrainCasting {
  role: 'plate' | WallOrObstacle
  class?: TerrainPlateType | 'patrol'
  outline?: Ring
  /** The outlines of a piece that consists of several parts. */
  outlines?: readonly Ring[]
}

export interface DeploymentZone {
  /** Attacker or defender. */
  w: 'A' | 'D'
  p: Ring
  /**
   * The board edge at which the zone's label is drawn; if absent, the edge along which the zone is longest, with a
   * preference for the top and bottom of the picture.
   */
  edge?: BoardEdge
}

export interface TerrainPlate {
  t: TerrainPlateType
  x: number
  y: number
  /** The plate's rotation, in degrees from the x axis towards the y axis. */
  a: number
  light: 0 | 1
  /** Id of the terrain area: the same for plates that form one area, and for the walls and obstacles on them. */
  area: string
  areas?: AreaKind
  hash: string
  m: Pose
  /** This plate's own outline. If absent, the outline comes from `hash`. */
  slab?: Ring
}

export interface TerrainSculpt {
  r: WallOrObstacle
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
export interface LayoutMeasure {
  n: number
  x: number
  y: number
  e?: BoardEdge
  x2?: number
  y2?: number
  /** Preferred position of this measurement's label. */
  tx: number
  ty: number
  /** The measured distance starts at a corner of a deployment zone. */
  dz?: true
}

export interface TerrainLayout {
  id: string
  /** Codes of both players' Force Dispositions, such as "TH" for Take and Hold. */
  m: readonly [string, string]
  v: 'A' | 'B' | 'C'
  /** Page of the printed layout, where known. */
  page?: number
  /** Size of the board; 60 by 44 inches if absent. */
  board?: readonly [long: number, short: number]
  dz: readonly DeploymentZone[]
  areas: readonly TerrainPlate[]
  sculpts: readonly TerrainSculpt[]
  objectives: readonly LayoutObjective[]
  dims: readonly LayoutMeasure[]
  icons?: readonly { k: AreaKind; x: number; y: number }[]
  /** The line between the territories, if it isn't a centre line of the board. */
  territory?: { pts: readonly Point[] }
}

/** An objective's place over the picture, in percent of its width and height. */
export interface BoardObjective {
  id: string
  kind: ObjectiveKind
  leftPct: number
  topPct: number
}
