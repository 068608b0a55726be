/*
 * Builds the Combat Patrol battlefields in the same form as the printed layouts, so that
 * `layoutOf` can convert them too. Each map is described by one half; a half turn around the
 * middle of the board gives the other half and the attacker's zone. Places of walls are given
 * relative to their plate and turned with it. Coordinates are the printed ones, with y growing
 * downwards, but the letters of edges are those of the app's record, after the flip.
 */
import type {
  Deployment,
  PartKind,
  Placement,
  PrintedLayout,
  PrintedObjective,
  PrintedTerrainPlate,
} from './source'

/** Terrain that only the Combat Patrol maps have: a broken wall on a plate of its own. */
export const PATROL_TERRAIN_PARTS: Record<string, PartKind> = {
  'L-wall': {
    size: [4.5, 2.5],
    terrain: 'dense',
    walls: [
      [-2.25, -1.25],
      [-2.25, 1.25],
      [2.25, 1.25],
    ],
  },
}

// The three battlefields of Combat Patrol, 44 by 30 inches, each with rotational symmetry.

const [LONG, SHORT] = [44, 30]

/**
 * A half turn around the middle: [11, 15] becomes [33, 15].
 */
const turnedPoint = ([x, y]: readonly [number, number]) => [LONG - x, SHORT - y] as const

/**
 * Keeps all other details. A half turn doesn't swap left and right, so `mirrored` stays valid as
 * it is.
 */
const turned = <T extends Placement>(placing: T): T => ({
  ...placing,
  x: LONG - placing.x,
  y: SHORT - placing.y,
  rotation: (placing.rotation + 180) % 360,
})

/**
 * The defender's edge comes first. For CP-C it is "E", because the printed top, where y is 0,
 * becomes that edge in the record. The territory border of CP-C has a step in the middle, so
 * `layoutOf` keeps it instead of dropping it as a centre line.
 */
export const PATROL_DEPLOYMENTS: Record<string, Deployment & { edges: readonly ['N' | 'E', 'S' | 'W'] }> = {
  'CP-A': zones(
    [
      [0, 15],
      [0, 0],
      [11, 0],
      [11, 15],
    ],
    ['N', 'S'],
  ),
  'CP-B': zones(
    [
      [0, 30],
      [0, 0],
      [10, 0],
      [10, 30],
    ],
    ['N', 'S'],
  ),
  'CP-C': {
    ...zones(
      [
        [0, 0],
        [44, 0],
        [44, 6],
        [22, 6],
        [22, 10],
        [0, 10],
      ],
      ['E', 'W'],
    ),
    territory: [
      [0, 17],
      [22, 17],
      [22, 13],
      [44, 13],
    ],
  },
}

function zones(defender: Deployment['defender'], edges: readonly ['N' | 'E', 'S' | 'W']) {
  return { defender, attacker: defender.map(turnedPoint), edges }
}

const at = (x: number, y: number, rotation = 0): Placement => ({ x, y, rotation })

/**
 * The terrain of the defender's half, from which `layout` derives the attacker's.
 */
interface Half {
  /** The large terrain plate with ruins. The home objective is on `home`, the expansion objective on `light`. */
  ruin: Placement
  home: Placement
  light: Placement
  narrow: readonly [Placement, Placement]
}

/**
 * The position on the board of a wall or obstacle that stands on this terrain plate. `dx` and `dy` are its distances
 * from the plate's centre, along the plate's sides.
 */
function on({ x, y, rotation }: Placement, dx: number, dy: number, turn = 0): Placement {
  // Turns the offset by the plate's rotation before adding it. On a plate at (18, 9) with rotation
  // 90, an offset of 3 along the first side leads to (18, 12).
  const angle = (rotation * Math.PI) / 180
  return {
    x: x + dx * Math.cos(angle) - dy * Math.sin(angle),
    y: y + dx * Math.sin(angle) + dy * Math.cos(angle),
    rotation: (rotation + turn) % 360,
  }
}

function layout(variant: 'A' | 'B' | 'C', half: Half, centre: { x: number; y: number }): PrintedLayout {
  const id = `CP-${variant}`
  const { ruin, home, light, narrow } = half
  const far = {
    ruin: turned(ruin),
    home: turned(home),
    light: turned(light),
    narrow: narrow.map(turned) as [Placement, Placement],
  }
  // The smaller plates carry the same parts in both halves, so one function serves both. The large
  // ones hold different ruins on each side and are written out below.
  const small = (side: Omit<Half, 'ruin'>): PrintedTerrainPlate[] => [
    { ...side.home, class: 'r6x4', terrain: 'dense', parts: [{ kind: 'L-wall', ...on(side.home, 0, 0) }] },
    {
      ...side.light,
      class: 'r6x4',
      terrain: 'light',
      parts: [
        { kind: 'L', ...on(side.light, -1.75, 0.25) },
        { kind: 'L', ...on(side.light, 1.75, -0.25, 180) },
      ],
    },
    {
      ...side.narrow[0],
      class: 'r6x2',
      terrain: 'dense',
      parts: [{ kind: 'pipe', ...on(side.narrow[0], 0, 0) }],
    },
    {
      ...side.narrow[1],
      class: 'r6x2',
      terrain: 'dense',
      parts: [{ kind: 'short barrier', ...on(side.narrow[1], 0, 0) }],
    },
  ]
  // The order is a contract with the objectives below, which name plates by index: 0 and 1 are the
  // large plates, 2 to 5 the near small ones and 6 to 9 the far ones. In each group of four, home
  // comes first and light second.
  const plates: PrintedTerrainPlate[] = [
    {
      ...ruin,
      class: 'r7x11',
      terrain: 'dense',
      parts: [
        { kind: 'EF', ...on(ruin, 3, 0) },
        { kind: 'CD', ...on(ruin, -2.5, -1.75, 180) },
      ],
    },
    {
      ...far.ruin,
      class: 'r7x11',
      terrain: 'dense',
      parts: [
        { kind: 'AB', ...on(far.ruin, 3.5, 0.75) },
        { kind: 'GH', ...on(far.ruin, -2.5, 1.5, 90) },
      ],
    },
    ...small(half),
    ...small(far),
  ]
  // Every objective here has just one plate, so no two plates are joined into one terrain feature.
  const mark = (
    markId: string,
    role: PrintedObjective['role'],
    { x, y }: { x: number; y: number },
    plate: number,
    side?: PrintedObjective['side'],
  ): PrintedObjective => ({ id: markId, role, x, y, plates: [plate], ...(side && { side }) })
  // With no printed measures, `measuresOf` measures from the corners of the plates instead.
  return {
    id,
    pairing: ['CP', 'CP'],
    variant,
    deployment: id,
    plates,
    objectives: [
      mark('H1', 'home', home, 2, 'defender'),
      mark('H2', 'home', far.home, 6, 'attacker'),
      mark('E3', 'expansion', light, 3),
      mark('E4', 'expansion', far.light, 7),
      mark('C5', 'central', { x: LONG - centre.x, y: SHORT - centre.y }, 1),
      mark('C6', 'central', centre, 0),
    ],
    measures: [],
  }
}

/**
 * `centre` is the objective on the near large plate, and its counterpart is found by the half
 * turn: on map A, (22.05, 6.05) leads to (21.95, 23.95). It is given apart from `ruin`, since it
 * can lie slightly off the plate's middle.
 */
export const PATROL_MAPS: readonly PrintedLayout[] = [
  layout(
    'A',
    {
      ruin: at(22, 6),
      home: at(6, 8, 90),
      light: at(7, 23),
      narrow: [at(19, 15), at(14, 18, 90)],
    },
    { x: 22.05, y: 6.05 },
  ),
  layout(
    'B',
    {
      ruin: at(18, 9, 90),
      home: at(5, 17, 90),
      light: at(13.25, 23),
      narrow: [at(7, 6, 45), at(25, 2.5)],
    },
    { x: 18, y: 9 },
  ),
  layout(
    'C',
    {
      ruin: at(12, 14.5, 0),
      home: at(9, 5),
      light: at(34, 9),
      narrow: [at(24, 8, 90), at(22, 14)],
    },
    { x: 12, y: 14.5 },
  ),
]
