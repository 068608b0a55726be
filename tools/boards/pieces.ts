import { createHash } from 'node:crypto'
import type { TerrainCasting, TerrainPlateType } from '@/w40k/boards/records'
import type { Point, Ring } from '@/w40k/boards/rings'
import { seeded } from '@/w40k/boards/terrainArt'
import type { PartKind, PieceShape } from './source'

// Outlines of terrain pieces: plates with broken rims, ruins of crumbled walls, low barricades.

export interface Piece {
  hash: string
  size: readonly [width: number, height: number]
  casting: TerrainCasting
}

const WALL = 0.5

export const hashOf = (name: string): string => createHash('sha1').update(name).digest('hex').slice(0, 10)

const boxRing = ([w, h]: readonly [number, number]): Ring => [
  [-w / 2, -h / 2],
  [w / 2, -h / 2],
  [w / 2, h / 2],
  [-w / 2, h / 2],
]

const areaOf = (ring: Ring) =>
  ring.reduce((sum, [x, y], index) => {
    const [nx, ny] = ring[(index + 1) % ring.length]!
    return sum + x * ny - nx * y
  }, 0) / 2

/**
 * Makes the sides of an outline jagged, as if bits had broken off. Its corners stay in place, since distances are
 * measured from them.
 */
function broken(ring: Ring, seed: string, depth: number): Ring {
  const draw = seeded(seed)
  const sides = ring.map((from, index) => [from, ring[(index + 1) % ring.length]!] as const)
  const lengths = sides.map(([[ax, ay], [bx, by]]) => Math.hypot(bx - ax, by - ay))
  const around = lengths.reduce((sum, length) => sum + length, 0)
  const points = Math.min(50, Math.max(22, Math.round(around / 0.45)))
  const inwards = Math.sign(areaOf(ring))
  return sides.flatMap(([[ax, ay], [bx, by]], index) => {
    const length = lengths[index]!
    const steps = Math.max(1, Math.round((length / around) * points))
    const [nx, ny] = [(-(by - ay) / length) * inwards, ((bx - ax) / length) * inwards]
    return Array.from({ length: steps }, (_, step): Point => {
      const along = step ? (step + (draw() - 0.5) * 0.6) / steps : 0
      const in_ = step ? draw() * depth : 0
      return [ax + (bx - ax) * along + nx * in_, ay + (by - ay) * along + ny * in_]
    })
  })
}

/**
 * The outline of a wall along a centre line with right angles. The wall is half an inch thick, and stays within its
 * box.
 */
function wallAlong(line: readonly Point[], [width, height]: readonly [number, number]): Ring {
  const inset = (value: number, size: number) => (value * (size - WALL)) / size
  const points = line.map(([x, y]): Point => [inset(x, width), inset(y, height)])
  const unit = ([ax, ay]: Point, [bx, by]: Point): Point => {
    const length = Math.hypot(bx - ax, by - ay)
    return [(bx - ax) / length, (by - ay) / length]
  }
  const last = points.length - 1
  const side = (sign: number) =>
    points.map(([x, y], index): Point => {
      const before = unit(points[Math.max(0, index - 1)]!, points[Math.max(1, index)]!)
      const after = unit(points[Math.min(last - 1, index)]!, points[Math.min(last, index + 1)]!)
      // -1 at the start of the wall and 1 at its end: the direction in which to lengthen it there, so that it reaches
      // the edge of the piece.
      const out = index === 0 ? -1 : index === last ? 1 : 0
      const [nx, ny] = out ? [-before[1], before[0]] : [-before[1] - after[1], before[0] + after[0]]
      const half = (WALL / 2) * sign
      return [x + nx * half + (out * before[0] * WALL) / 2, y + ny * half + (out * before[1] * WALL) / 2]
    })
  return [...side(1), ...side(-1).reverse()]
}

const rounded = (ring: Ring, [w, h]: readonly [number, number], digits: number): Ring =>
  ring.map(([x, y]) => [Number((x / w + 0.5).toFixed(digits)), Number((y / h + 0.5).toFixed(digits))])

const PLATE_DEPTH = 0.22

export function terrainPlatePiece(plateClass: TerrainPlateType, { size, outline }: PieceShape): Piece {
  const ring = broken(outline ?? boxRing(size), plateClass, PLATE_DEPTH)
  return {
    hash: hashOf(`plate ${plateClass}`),
    size,
    casting: { role: 'plate', class: plateClass, outline: rounded(ring, size, 4) },
  }
}

/** Shapes that are more than a wall along a line; some consist of several pieces. */
const SPECIAL: Record<string, readonly Ring[]> = {
  // The walls of a tower, with a gap for the doorway.
  tower: [
    wallAlong(
      [
        [1, -1.25],
        [1, 1.25],
        [-1, 1.25],
        [-1, -1.25],
        [0, -1.25],
      ],
      [2, 2.5],
    ),
  ],
  generator: [
    [
      [-2.25, -1],
      [2.25, -1],
      [2.25, 0],
      [-2.25, 0],
    ],
    [
      [-1.25, 0],
      [1.25, 0],
      [1.25, 1],
      [-1.25, 1],
    ],
  ],
  pipe: [boxRing([6, 1])],
  rubble: [
    [
      [-0.5, -0.1],
      [-0.2, -0.5],
      [0.35, -0.4],
      [0.5, 0.15],
      [0.1, 0.5],
      [-0.35, 0.4],
    ],
  ],
}

/** Draws the pieces of a wall or obstacle. Another `variety` changes their outlines. */
export function terrainPartPieces(kind: string, { size, terrain, walls }: PartKind, variety = ''): Piece[] {
  const rings = SPECIAL[kind] ?? [wallAlong(walls ?? [], size)]
  return rings.map((ring, index) => {
    const name = `${kind}${index || ''}${variety}`
    const outline = broken(ring, name, terrain === 'dense' ? 0.14 : 0.09)
    return {
      hash: hashOf(`part ${name}`),
      size,
      casting: {
        role: terrain === 'dense' ? 'wall' : 'obst',
        ...(variety && { class: 'patrol' as const }),
        outline: rounded(outline, size, variety ? 3 : 4),
      },
    }
  })
}
