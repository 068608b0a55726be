import type { TerrainPlateType } from '@/w40k/boards/records'
import type { Point } from '@/w40k/boards/rings'

// How the source describes printed layouts. Positions are centres, in inches from the top left of a landscape board,
// with y downwards; rotations are in degrees clockwise.

export interface PieceShape {
  size: readonly [width: number, height: number]
  outline?: readonly Point[]
}

export interface PartKind extends PieceShape {
  terrain: 'dense' | 'light'
  /** Centre line of the piece's walls. */
  walls?: readonly Point[]
}

export interface Placement {
  x: number
  y: number
  rotation: number
  mirrored?: boolean
}

export interface PrintedTerrainPlate extends Placement {
  class: TerrainPlateType
  terrain: 'dense' | 'light'
  parts: readonly (Placement & { kind: string })[]
}

export interface Deployment {
  attacker: readonly Point[]
  defender: readonly Point[]
  territory?: readonly Point[]
}

export interface PrintedObjective {
  id?: string
  role: 'home' | 'central' | 'expansion'
  side?: 'attacker' | 'defender'
  x: number
  y: number
  /** The terrain plates that belong to the objective, as indices into the layout's `plates`. */
  plates: readonly number[]
}

export interface PrintedLayout {
  id: string
  pairing: readonly [string, string]
  variant: 'A' | 'B' | 'C'
  deployment: string
  objectives: readonly PrintedObjective[]
  plates: readonly PrintedTerrainPlate[]
  /**
   * Printed distances from the corner of a terrain plate, the footprint on which terrain stands, to an edge of the
   * board.
   */
  measures: readonly (readonly [
    x: number,
    y: number,
    edge: 'top' | 'bottom' | 'left' | 'right',
    inches: number,
  ])[]
}

export interface PrintedLayouts {
  board: readonly [number, number]
  plateClasses: Record<TerrainPlateType, PieceShape>
  partKinds: Record<string, PartKind>
  deployments: Record<string, Deployment>
  layouts: readonly PrintedLayout[]
}
