// Small builders of SVG shapes, and a random generator that gives the same numbers on every run.

export type Point = readonly [x: number, y: number]
export type RandomBetween = (from: number, to: number) => number

/**
 * Folds the seed into a 32-bit state, which each call of the returned function then advances.
 * Every generator has a state of its own, so two with the same seed give the same series. The
 * order of calls matters: one extra call in the middle of a drawing shifts all the numbers after
 * it.
 */
export function seededRandomBetween(seed: string): RandomBetween {
  let state = [...seed].reduce((sum, char) => Math.imul(sum ^ char.charCodeAt(0), 16777619), 2166136261)
  return (from, to) => {
    state = (state + 0x6d2b79f5) | 0
    // The multiplier is made odd with "1 |", because multiplying by an even number would lose bits
    // of the state.
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // The ">>> 0" reads the bits as an unsigned number, so the division gives a fraction from 0 to
    // just below 1. A fraction of 0.25 between 10 and 20 gives 12.5.
    return from + (((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296) * (to - from)
  }
}

export const repeat = (count: number, shape: (index: number) => string): string =>
  Array.from({ length: count }, (_, index) => shape(index)).join('')

/**
 * Rounds to one decimal to keep the path texts short: 12.34 becomes "12.3" and 12.96 becomes "13".
 */
const n = (value: number) => String(Math.round(value * 10) / 10)

/**
 * Subtracting 90 puts 0 degrees at the top, and angles grow clockwise because y points down in
 * SVG. Around [0, 0] with radius 10, 0 degrees gives about [0, -10] and 90 degrees gives [10, 0].
 */
export const pointOnCircle = (center: Point, radius: number, degrees: number): Point => {
  const angle = ((degrees - 90) * Math.PI) / 180
  return [center[0] + radius * Math.cos(angle), center[1] + radius * Math.sin(angle)]
}

export const polygon = (points: readonly Point[], fill: string, opacity = 1): string =>
  `<path d="M${points.map(([x, y]) => `${n(x)} ${n(y)}`).join('L')}Z" fill="${fill}" fill-opacity="${n(opacity * 10) === '0' ? 0.04 : opacity}"/>`

export const path = (d: string, fill: string, opacity = 1): string =>
  `<path d="${d}" fill="${fill}" fill-opacity="${opacity}"/>`

/**
 * The text in "more" goes into the tag as it is, so it has to be complete attributes such as a
 * dash pattern.
 */
export const line = (d: string, colour: string, width: number, opacity = 1, more = ''): string =>
  `<path d="${d}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-opacity="${opacity}" ${more}/>`

export const disc = ([x, y]: Point, radius: number, fill: string, opacity = 1): string =>
  `<circle cx="${n(x)}" cy="${n(y)}" r="${n(radius)}" fill="${fill}" fill-opacity="${opacity}"/>`

export const ring = ([x, y]: Point, radius: number, colour: string, width: number, opacity = 1, more = '') =>
  `<circle cx="${n(x)}" cy="${n(y)}" r="${n(radius)}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-opacity="${opacity}" ${more}/>`

export const rotated = (shape: string, degrees: number, [x, y]: Point): string =>
  `<g transform="rotate(${n(degrees)} ${n(x)} ${n(y)})">${shape}</g>`

/** A star or a regular polygon: every second point lies at the inner radius. */
export const star = (center: Point, points: number, outer: number, inner: number, turn = 0): Point[] =>
  Array.from({ length: points * 2 }, (_, index) =>
    pointOnCircle(center, index % 2 ? inner : outer, turn + (index * 180) / points),
  )

/**
 * The first corner points straight up when turn is 0, so four sides give a diamond, and a turn of
 * 45 gives a square that lies flat.
 */
export const regular = (center: Point, sides: number, radius: number, turn = 0): Point[] =>
  Array.from({ length: sides }, (_, index) => pointOnCircle(center, radius, turn + (index * 360) / sides))

/**
 * Returns path data for the "d" attribute, not an element. Each tooth takes four points, from its
 * foot up to its tip and down again. With 12 teeth a step is 30 degrees, so a tooth is 18 degrees
 * wide at the foot and 10.8 at the tip.
 */
export function gear(center: Point, teeth: number, radius: number, hole: number): string {
  const step = 360 / teeth
  const rim = Array.from({ length: teeth }, (_, index) => index * step).flatMap((angle) => [
    pointOnCircle(center, radius * 0.86, angle - step * 0.3),
    pointOnCircle(center, radius, angle - step * 0.18),
    pointOnCircle(center, radius, angle + step * 0.18),
    pointOnCircle(center, radius * 0.86, angle + step * 0.3),
  ])
  const [x, y] = center
  const outline = `M${rim.map((point) => point.map(n).join(' ')).join('L')}Z`
  // The hole is two half circles, since an arc that ends where it starts draws nothing. It runs
  // against the clockwise rim, and that is what keeps it empty under the default nonzero fill
  // rule.
  return `${outline}M${n(x + hole)} ${n(y)}A${hole} ${hole} 0 1 0 ${n(x - hole)} ${n(y)}A${hole} ${hole} 0 1 0 ${n(x + hole)} ${n(y)}Z`
}

/** A line that winds outwards from the centre. */
export function spiral(center: Point, turns: number, radius: number, start: number): string {
  // Forty steps for a turn are 9 degrees each, so 2 turns give 81 points. The turns must be above
  // zero, or the division by steps below is 0 / 0.
  const steps = Math.ceil(turns * 40)
  const points = Array.from({ length: steps + 1 }, (_, index) => {
    const part = index / steps
    // The exponent above 1 widens the gaps outwards: half way along, the line has reached only
    // about 0.41 of the radius.
    return pointOnCircle(center, radius * part ** 1.3, start + part * turns * 360)
  })
  return `M${points.map((point) => point.map(n).join(' ')).join('L')}`
}

/**
 * Samples a sine curve every 10 units from x = 0 to 1080. One full wave is 2π times the length
 * wide, and shift moves it sideways.
 */
export const wave = (y: number, height: number, length: number, shift: number, fade = 1): string => {
  const points = Array.from({ length: 109 }, (_, index) => {
    const x = index * 10
    // With fade 1 the wave has its full height at x = 740 and about 0.37 of it 260 units to either
    // side. With fade 0 the height is the same everywhere, and values between mix the two.
    const swell = fade * Math.exp(-(((x - 740) / 260) ** 2)) + (1 - fade)
    return `${x} ${n(y + height * swell * Math.sin((x + shift) / length))}`
  })
  return `M${points.join('L')}`
}
