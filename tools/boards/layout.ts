/*
 * Converts a printed layout, whose y grows downwards from the top, into the record that the app
 * stores. Plates and the parts on them become poses of shared outlines, and plates that belong to
 * one objective get the same area label. From those labels and the plates' outlines it then finds
 * where plates touch and places an icon there. The measurements come last, because `measuresOf`
 * needs the otherwise complete record to keep its numbers clear of objectives and icons.
 */
import { plateOutline } from '@/w40k/boards/layoutSvg'
import { DISPOSITION_CODE } from '@/w40k/boards/layouts'
import type {
  AreaKind,
  BoardEdge,
  DeploymentZone,
  Pose,
  TerrainLayout,
  TerrainPlate,
  TerrainSculpt,
} from '@/w40k/boards/records'
import type { Point, Ring } from '@/w40k/boards/rings'
import type { Disposition } from '@/w40k/data/missions'
import { measuresOf } from './measures'
import type { Piece } from './pieces'
import type { Deployment, Placement, PrintedLayout } from './source'

// Turns a printed layout into the app's record, whose y runs the other way.

export interface LayoutContext {
  board: readonly [long: number, short: number]
  /**
   * When `edges` is absent, the zones carry no edge, and `measuresOf` works it out from their
   * sides.
   */
  deployment: Deployment & { edges?: readonly [defender: BoardEdge, attacker: BoardEdge] }
  plate: (plate: PrintedLayout['plates'][number]) => Piece
  parts: (kind: string) => Piece[]
  /**
   * Details that the source file lacks, read off the printed map: its page, and the exact place of the central
   * objective.
   */
  known?: { page?: number; centre?: Point }
}

/**
 * Adding 0 turns a negative zero into a plain one: -0.001 gives "-0.00", then -0, then 0.
 */
const round = (value: number, digits = 2) => Number(value.toFixed(digits)) + 0

export function layoutOf(printed: PrintedLayout, setting: LayoutContext): TerrainLayout {
  const { board, deployment, known } = setting
  const [long, short] = board
  // Flips a point: on a board 44 inches deep, [10, 5] becomes [10, 39].
  const up = ([x, y]: Point): Point => [round(x), round(short - y)]

  // Builds the six numbers of an affine matrix that lays a unit square over the piece. The first
  // two pairs are the piece's sides as vectors, already flipped; the last pair shifts the square
  // so that its middle lands on the printed place. A 6 by 4 piece at (10, 5) without rotation, on
  // a board 44 deep, gives [6, 0, 0, -4, 7, 41].
  const poseOf = ({ x, y, rotation, mirrored }: Placement, [w, h]: Piece['size']): Pose => {
    const angle = (rotation * Math.PI) / 180
    const s = mirrored ? -1 : 1
    const [a, b] = [s * w * Math.cos(angle), -s * w * Math.sin(angle)]
    const [c, d] = [-h * Math.sin(angle), -h * Math.cos(angle)]
    return [a, b, c, d, x - (a + c) / 2, short - y - (b + d) / 2].map((value) =>
      round(value, 3),
    ) as unknown as Pose
  }

  const featureOf = featureLabels(printed)
  // The flip reverses the sense of rotation, so `a` is 360 less the printed angle: 90 becomes 270,
  // and the remainder keeps 0 at 0.
  const plates = printed.plates.map((plate, index): TerrainPlate => {
    const piece = setting.plate(plate)
    const [x, y] = up([plate.x, plate.y])
    return {
      t: plate.class,
      x,
      y,
      a: round((360 - plate.rotation) % 360),
      light: plate.terrain === 'light' ? 1 : 0,
      area: featureOf[index]!,
      hash: piece.hash,
      m: poseOf(plate, piece.size),
    }
  })
  // Parts have places on the board, not relative to their plate, so they go through `poseOf`
  // directly. They take over the area of the plate that lists them.
  const sculpts = printed.plates.flatMap((plate, index) =>
    plate.parts.flatMap((part) =>
      setting.parts(part.kind).map(
        ({ hash, size, casting }): TerrainSculpt => ({
          r: casting.role === 'wall' ? 'wall' : 'obst',
          hash,
          m: poseOf(part, size),
          area: featureOf[index]!,
          ...(/^[A-Z]{2}$/.test(part.kind) && { label: part.kind }),
        }),
      ),
    ),
  )
  const objectives = printed.objectives.map((objective) => {
    // A known centre is already in the app's coordinates and must not be flipped again.
    const [x, y] = (objective.role === 'central' && known?.centre) || up([objective.x, objective.y])
    return {
      id: objective.id ?? featureOf[objective.plates[0]!]!,
      k: ({ home: 'h', central: 'c', expansion: 'e' } as const)[objective.role],
      ...(objective.side && { side: objective.side === 'attacker' ? ('A' as const) : ('D' as const) }),
      x,
      y,
    }
  })

  const edges = deployment.edges
  const dz: DeploymentZone[] = [
    { w: 'D', ...(edges && { edge: edges[0] }), p: deployment.defender.map(up) },
    { w: 'A', ...(edges && { edge: edges[1] }), p: deployment.attacker.map(up) },
  ]
  const icons = iconsOf(
    plates,
    objectives.map(({ x, y }) => [x, y]),
    printed.measures.map(([x, y]) => up([x, y])),
  )
  // Keyed by the plate objects themselves, so the lookup below has to use the same `plates`. If a
  // plate touches several others, its last icon decides.
  const neighbours = new Map(icons.flatMap(({ k, plates: pair }) => pair.map((plate) => [plate, k] as const)))
  const territory = deployment.territory?.map(up)
  const codes = printed.pairing.map((name) => DISPOSITION_CODE[name as Disposition] ?? name)
  // `dims` stays empty until the end. Optional details are left out where they say nothing new,
  // such as a board length of 60 or a territory border along the centre line.
  const layout: TerrainLayout = {
    id: printed.id,
    m: [codes[0]!, codes[1]!],
    v: printed.variant,
    ...(known?.page && { page: known.page }),
    ...(long !== 60 && { board }),
    dz,
    areas: plates.map((plate) => {
      const areas = neighbours.get(plate)
      return { ...plate, ...(areas && { areas }) }
    }),
    sculpts,
    objectives,
    dims: [],
    ...(icons.length && { icons: icons.map(({ k, x, y }) => ({ k, x: round(x), y: round(y) })) }),
    ...(territory && !isCentreLine(territory, board) && { territory: { pts: territory } }),
  }
  const lines = printed.measures.map(([x, y, side]) => {
    const [boardX, boardY] = up([x, y])
    return { x: boardX, y: boardY, e: EDGES[side] }
  })
  return { ...layout, dims: measuresOf(layout, lines) }
}

/**
 * Matches the flip: the printed top, where y is 0, becomes the edge with the greatest y, which is
 * "E".
 */
const EDGES = { left: 'N', right: 'S', top: 'E', bottom: 'W' } as const

/** Labels the terrain feature of each plate: "T01" and so on. Plates that share an objective are one feature. */
function featureLabels({ plates, objectives }: PrintedLayout): string[] {
  // Each plate is represented by the lowest plate index of its objective, or by its own index if
  // it has none. With four plates and one objective on plates 1 and 3 this gives 0, 1, 2, 1, and
  // so the labels T01, T02, T03, T02.
  const firstOf = plates.map((_, index) => {
    const shared = objectives.find((objective) => objective.plates.includes(index))
    return shared ? Math.min(...shared.plates) : index
  })
  const order = [...new Set(firstOf)]
  return firstOf.map((first) => `T${String(order.indexOf(first) + 1).padStart(2, '0')}`)
}

const isCentreLine = (points: readonly Point[], [long, short]: readonly [number, number]) =>
  points.every(([x]) => x === long / 2) || points.every(([, y]) => y === short / 2)

const TOUCHING = 0.5
/**
 * Possible places for the icon that marks two touching terrain plates (the footprints of terrain), as offsets from the
 * point where they touch.
 */
const AROUND: readonly Point[] = [
  [0, 0],
  ...[0.8, 1.4, 2].flatMap((reach) =>
    Array.from(
      { length: 12 },
      (_, step): Point => [reach * Math.cos((step * Math.PI) / 6), reach * Math.sin((step * Math.PI) / 6)],
    ),
  ),
]

/**
 * Marks each place where two plates touch, to say whether they count as one terrain area. The marks avoid objectives
 * and measured corners.
 */
function iconsOf(plates: readonly TerrainPlate[], objectives: readonly Point[], measured: readonly Point[]) {
  const outlines = plates.map((plate) => sampled(plateOutline(plate)))
  // The penalty of a spot: 3 for each objective closer than 3.5 inches, 1 for each measured corner
  // closer than 1.5.
  const covered = (point: Point) =>
    objectives.filter((objective) => distance(point, objective) < 3.5).length * 3 +
    measured.filter((corner) => distance(point, corner) < 1.5).length
  const icons: { k: AreaKind; x: number; y: number; plates: TerrainPlate[] }[] = []
  plates.forEach((plate, one) => {
    // Looks only at earlier plates, so each pair is compared once and no plate with itself.
    plates.slice(0, one).forEach((other, two) => {
      const contact = outlines[one]!.filter((a) => outlines[two]!.some((b) => distance(a, b) < TOUCHING))
      // The offsets form the outer loop, so spots on the contact itself come first and the
      // farthest ring last. Since the choice below moves on only for a strictly lower penalty, an
      // icon stays at the contact unless leaving it helps.
      const spots = AROUND.flatMap(([dx, dy]) => contact.map(([x, y]): Point => [x + dx, y + dy]))
      const [first] = spots
      if (!first) return
      const [x, y] = spots.reduce((best, spot) => (covered(spot) < covered(best) ? spot : best), first)
      icons.push({ k: plate.area === other.area ? 'single' : 'separate', x, y, plates: [plate, other] })
    })
  })
  return icons
}

const distance = ([ax, ay]: Point, [bx, by]: Point) => Math.hypot(ax - bx, ay - by)

/**
 * Puts points at most a quarter inch apart along the outline, fine enough for the test against
 * `TOUCHING`. A side of 1.1 inches gets 5 steps of 0.22. Its end point is left out, because the
 * next side begins there.
 */
const sampled = (ring: Ring): Point[] =>
  ring.flatMap(([ax, ay], index) => {
    const [bx, by] = ring[(index + 1) % ring.length]!
    const steps = Math.ceil(distance([ax, ay], [bx, by]) / 0.25)
    return Array.from(
      { length: steps },
      (_, step): Point => [ax + ((bx - ax) * step) / steps, ay + ((by - ay) * step) / steps],
    )
  })
