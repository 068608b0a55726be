/*
 * Finds terrain castings by key and moves their outlines from the casting's own coordinates to the
 * board. The two JSON sets are read at the first lookup and then kept in one map. An unknown key
 * throws no error: callers get undefined or an empty list.
 */
import type { Pose, TerrainCasting } from './records'
import type { Point, Ring } from './rings'

let castings: ReadonlyMap<string, TerrainCasting> | undefined

/**
 * A key that occurs in both sets gets its entry from `patrolPieces.json`, since that set comes
 * later.
 */
const readCastings = (): ReadonlyMap<string, TerrainCasting> =>
  new Map(
    [require('./data/castings.json'), require('./data/patrolPieces.json')].flatMap((set) =>
      Object.entries<TerrainCasting>(set.castings),
    ),
  )

function castingOf(key: string): TerrainCasting | undefined {
  castings ??= readCastings()
  return castings.get(key)
}

/**
 * The first four numbers turn, scale or mirror the point, the last two shift it: [0, 1, -1, 0, 10,
 * 20] takes (2, 1) to (9, 22).
 */
export const pose = ([a, b, c, d, e, f]: Pose, [u, v]: Point): Point => [a * u + c * v + e, b * u + d * v + f]

const posed = (ring: Ring, m: Pose): Ring => ring.map((point) => pose(m, point))

export function boardOutline(key: string, m: Pose): Ring | undefined {
  const outline = castingOf(key)?.outline
  return outline?.length ? posed(outline, m) : undefined
}

export function boardRings(key: string, m: Pose): Ring[] {
  const { outline, outlines } = castingOf(key) ?? {}
  const rings = outlines?.length ? outlines : outline?.length ? [outline] : []
  return rings.map((ring) => posed(ring, m))
}
