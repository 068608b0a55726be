export type Point = readonly [x: number, y: number]

/** An outline, closed from its last point to its first. */
export type Ring = readonly Point[]

/** Whether the point is inside, by the even-odd rule. */
export function inside(polygon: Ring, x: number, y: number): boolean {
  let within = false
  let [xj, yj] = polygon[polygon.length - 1] ?? [0, 0]
  for (const [xi, yi] of polygon) {
    if (yi > y !== yj > y && x < ((xj - xi) * (y - yi)) / (yj - yi) + xi) within = !within
    xj = xi
    yj = yi
  }
  return within
}

/** Simplifies an outline: drops points that lie within the tolerance of the remaining line. */
export function simplifyRing(ring: Ring, tolerance: number): Ring {
  const [first] = ring
  if (tolerance <= 0 || ring.length < 8 || !first) return ring
  const far = indexOfMost(ring, 1, ring.length, ([x, y]) => Math.hypot(x - first[0], y - first[1]))
  const there = simplifyChain(ring.slice(0, far + 1), tolerance)
  const back = simplifyChain([...ring.slice(far), first], tolerance)
  const joined = [...there.slice(0, -1), ...back.slice(0, -1)]
  return joined.length >= 3 ? joined : ring
}

function simplifyChain(chain: Ring, tolerance: number): Ring {
  if (chain.length < 3) return chain
  const kept = new Set([0, chain.length - 1])
  const spans: [from: number, to: number][] = [[0, chain.length - 1]]
  for (let span = spans.pop(); span; span = spans.pop()) {
    const [from, to] = span
    const distance = (point: Point) => distanceToSegment(point, chain[from]!, chain[to]!)
    const far = indexOfMost(chain, from + 1, to, distance, tolerance)
    if (far < 0) continue
    kept.add(far)
    spans.push([from, far], [far, to])
  }
  return chain.filter((_, index) => kept.has(index))
}

/** Index of the greatest value above `least`, from `from` up to but not including `to`; -1 if there is none. */
function indexOfMost(ring: Ring, from: number, to: number, worth: (point: Point) => number, least = -1) {
  let best = -1
  let most = least
  for (let index = from; index < to; index++) {
    const value = worth(ring[index]!)
    if (value > most) {
      best = index
      most = value
    }
  }
  return best
}

function distanceToSegment([x, y]: Point, [ax, ay]: Point, [bx, by]: Point): number {
  const [dx, dy] = [bx - ax, by - ay]
  const length = dx * dx + dy * dy
  const along = length ? Math.max(0, Math.min(1, ((x - ax) * dx + (y - ay) * dy) / length)) : 0
  return Math.hypot(x - ax - along * dx, y - ay - along * dy)
}
