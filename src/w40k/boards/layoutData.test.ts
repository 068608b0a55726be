/*
 * Checks the stored layouts for mistakes in the data. `faultsOf` collects messages instead of
 * stopping at the first problem, so a failing test lists the faults together with the id of their
 * layout. Many checks rest on one rule: after half a turn of the board, plates, objectives and
 * deployment zones must land on their counterparts. The last test compares the numbers of pieces
 * with fixed counts.
 */
import { expect, test } from 'vitest'
import { boardOf } from './boardView'
import { boardRings } from './castings'
import { patrolLayouts, terrainLayoutIds, terrainLayouts } from './layoutData'
import { plateOutline } from './layoutSvg'
import type { TerrainLayout } from './records'
import { inside, type Point, type Ring } from './rings'

const ALL = [...terrainLayouts(), ...patrolLayouts()]

/** Tolerance in inches. Terrain is set up by hand, so nobody sees such a small difference on the table. */
const CLOSE = 0.3

const gap = ([ax, ay]: Point, [bx, by]: Point) => Math.hypot(ax - bx, ay - by)
/**
 * Near means within `by` of one of four samples on a side: its start, a quarter, half and three
 * quarters. The end is left out because it is the start of the next side.
 */
const reaches = (ring: Ring, point: Point, by: number) =>
  inside(ring, ...point) ||
  ring.some(([ax, ay], index) => {
    const [bx, by2] = ring[(index + 1) % ring.length]!
    return [0, 0.25, 0.5, 0.75].some((t) => gap([ax + (bx - ax) * t, ay + (by2 - ay) * t], point) < by)
  })

/** Everything that is wrong with a layout. */
function faultsOf(layout: TerrainLayout): string[] {
  const [long, short] = boardOf(layout)
  const faults: string[] = []
  // Half a turn about the centre: on a board of 60 by 44, (10, 5) becomes (50, 39).
  const turned = (x: number, y: number): Point => [long - x, short - y]
  const plates = layout.areas.map((plate) => ({ plate, ring: plateOutline(plate) }))

  for (const { plate, ring } of plates) {
    // A plate in the very centre passes as its own twin.
    const twin = turned(plate.x, plate.y)
    if (!layout.areas.some(({ t, x, y }) => t === plate.t && gap([x, y], twin) < CLOSE)) {
      faults.push(`no twin for the plate at ${plate.x}, ${plate.y}`)
    }
    if (ring.some(([x, y]) => x < -0.01 || y < -0.01 || x > long + 0.01 || y > short + 0.01)) {
      faults.push(`the plate at ${plate.x}, ${plate.y} leaves the board`)
    }
    for (const { plate: other, ring: otherRing } of plates) {
      const between = gap([plate.x, plate.y], [other.x, other.y])
      // Plates whose centres are more than 14 inches apart are taken to be too far from each other
      // to touch.
      if (other === plate || between > 14) continue
      // Moves a point by `CLOSE` away from the other plate's centre, so that plates which merely
      // touch don't count as overlapping. With centres at x = 10 and x = 4 on the same y, the
      // point moves by 6 / 6 * 0.3 = 0.3 in x.
      const away = ([x, y]: Point): Point => [
        x + ((plate.x - other.x) / between) * CLOSE,
        y + ((plate.y - other.y) / between) * CLOSE,
      ]
      if (ring.some((point) => inside(otherRing, ...away(point)))) {
        faults.push(`plates overlap at ${plate.x}, ${plate.y}`)
      }
    }
  }
  for (const { hash, m, area } of layout.sculpts) {
    const rings = boardRings(hash, m)
    // A wall may stand across several plates, as long as they belong to its own area.
    const ground = plates.filter(({ plate }) => plate.area === area)
    if (!rings.length) faults.push(`no outline ${hash}`)
    // With no rings there are no points, so `every` is true and a missing outline is reported just
    // once.
    const stands = rings.flat().every((point) => ground.some(({ ring }) => reaches(ring, point, CLOSE)))
    if (!stands) faults.push(`a wall stands beside its plate: ${m}`)
  }
  for (const { id, k, x, y } of layout.objectives) {
    const twin = turned(x, y)
    if (!layout.objectives.some((other) => other.k === k && gap([other.x, other.y], twin) < CLOSE)) {
      faults.push(`no twin for the objective ${id}`)
    }
  }
  const zone = (side: 'A' | 'D') => layout.dz.filter(({ w }) => w === side).map(({ p }) => p)
  const [attacker, defender] = [zone('A'), zone('D')]
  // Each side must have exactly one zone, and each corner of the attacker's zone must land near a
  // corner of the defender's.
  const same =
    attacker.length === 1 &&
    defender.length === 1 &&
    attacker[0]!.every(([x, y]) => defender[0]!.some((point) => gap(point, turned(x, y)) < CLOSE))
  if (!same) faults.push('the zones do not change places')
  for (const { n, x, y, e, x2, y2 } of layout.dims) {
    // A distance with an edge runs straight to that edge: for "E" with y = 30 on a board 44 wide
    // it is 14. Without an edge it runs to the second point.
    const length = e
      ? { N: x, S: long - x, W: y, E: short - y }[e]
      : gap([x, y], [x2 ?? Number.NaN, y2 ?? Number.NaN])
    // Keep the negated comparison: a missing second point makes the length NaN, which `> 0.13`
    // would let through.
    if (!(Math.abs(length - n) <= 0.13)) faults.push(`${n}" at ${x}, ${y} is ${length}"`)
  }
  return faults
}

test('every layout can be set up, and treats both players alike', () => {
  const faults = ALL.map((layout) => [layout.id, faultsOf(layout)] as const).filter(([, list]) => list.length)
  expect(faults).toEqual([])
  // 15 pairings with three variants each and three patrol layouts make 48; a repeated id would
  // lower the number.
  expect(new Set(ALL.map(({ id }) => id)).size).toBe(48)
  expect(terrainLayouts().map(({ m, v }) => [...m, v].join('-'))).toEqual(terrainLayoutIds())
})

/**
 * The counts are, in order: plates, light plates, labelled sculpts, all sculpts and objectives.
 * The two flags tell whether the layout has icons and a territory.
 */
const kit = ({ areas, sculpts, objectives, icons, territory }: TerrainLayout) => [
  areas.length,
  areas.filter(({ light }) => light).length,
  sculpts.filter(({ label }) => label).length,
  sculpts.length,
  objectives.length,
  !!icons,
  !!territory,
]

test('layouts contain the expected numbers of terrain pieces and objectives', () => {
  expect(terrainLayouts().slice(0, 3).map(kit)).toEqual([
    [16, 4, 8, 30, 5, true, true],
    [16, 4, 8, 30, 5, true, false],
    [16, 4, 8, 30, 5, true, true],
  ])
  expect(patrolLayouts().map(kit)).toEqual([
    [10, 2, 4, 14, 6, true, false],
    [10, 2, 4, 14, 6, false, false],
    [10, 2, 4, 14, 6, true, true],
  ])
})
