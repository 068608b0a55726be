import { inside, type Ring } from './rings'
import { pointsAttr, rounded } from './svgText'

/** Fill colour of walls, which are dense terrain. `OBST_BAR_COLOUR` is for obstacles, which are light terrain. */
export const WALL_BAR_COLOUR = '#4cbd9c'
export const OBST_BAR_COLOUR = '#e3a94e'

export type WallOrObstacle = 'wall' | 'obst'

const SCULPTS = {
  wall: { base: '#07110f', body: WALL_BAR_COLOUR, shine: 0.22 },
  obst: { base: '#2b1d08', body: OBST_BAR_COLOUR, shine: 0.18 },
}

/** A random number generator (from 0 up to 1), seeded with the text. */
export function seeded(text: string): () => number {
  let state = 2166136261
  for (let index = 0; index < text.length; index++) {
    state = Math.imul(state ^ text.charCodeAt(index), 16777619)
  }
  return () => {
    state = (Math.imul(state, 1103515245) + 12345) | 0
    return (state >>> 8) / 16777216
  }
}

/** Stones scattered over a plate. Keep the number and order of the random numbers drawn, or all stones will move. */
export function rubble(seed: string, polygon: Ring, scale: number): string {
  const draw = seeded(seed)
  const [xs, ys] = [polygon.map(([x]) => x), polygon.map(([, y]) => y)]
  const [minX, maxX] = [Math.min(...xs), Math.max(...xs)]
  const [minY, maxY] = [Math.min(...ys), Math.max(...ys)]
  const tries = Math.max(3, Math.round(((maxX - minX) * (maxY - minY)) / 7))
  let stones = ''
  for (let stone = 0; stone < tries; stone++) {
    const x = minX + 0.4 + draw() * (maxX - minX - 0.8)
    const y = minY + 0.4 + draw() * (maxY - minY - 0.8)
    const r = (0.16 + draw() * 0.3) * scale
    const reach = 1.1 * r
    const fits =
      inside(polygon, x, y) &&
      inside(polygon, x + reach, y) &&
      inside(polygon, x - reach, y) &&
      inside(polygon, x, y + reach) &&
      inside(polygon, x, y - reach)
    if (!fits) {
      for (let skipped = 0; skipped < 4; skipped++) draw()
      continue
    }
    const corners = 4 + Math.floor(draw() * 3)
    const start = draw() * 2 * Math.PI
    const points: string[] = []
    for (let corner = 0; corner < corners; corner++) {
      const angle = start + (corner / corners) * Math.PI * 2 + (draw() - 0.5) * 0.5
      const distance = r * (0.55 + draw() * 0.45)
      points.push(`${rounded(x + Math.cos(angle) * distance)},${rounded(y + Math.sin(angle) * distance)}`)
    }
    const look = draw() < 0.45 ? 'fill="#ffffff" fill-opacity="0.08"' : 'fill="#000000" fill-opacity="0.16"'
    stones += `<polygon points="${points.join(' ')}" ${look}/>`
  }
  return stones
}

/**
 * Draws a wall or an obstacle as separate layers, so that a board can draw the shadows of all pieces first, then all
 * their bases, and so on.
 */
export function sculptArt(points: Ring, role: WallOrObstacle) {
  const outline = `<polygon points="${pointsAttr(points)}"`
  const { base, body, shine } = SCULPTS[role]
  return {
    shadow: `${outline} fill="#000000" fill-opacity="0.32" transform="translate(0.14,0.18)"/>`,
    base: `${outline} fill="${base}" fill-opacity="0.9" stroke="${base}" stroke-width="0.14" stroke-linejoin="round"/>`,
    body: `${outline} fill="${body}"/>`,
    detail: `${outline} fill="none" stroke="#ffffff" stroke-opacity="${shine}" stroke-width="0.07" stroke-linejoin="round" transform="translate(-0.04,-0.04)"/>`,
  }
}

/**
 * Marks the place where two terrain plates touch: with an eye if they form one terrain area, with a crossed-out eye if
 * each is an area of its own.
 */
export function areaIcon(x: number, y: number, kind: 'single' | 'separate'): string {
  const eye = `M ${rounded(x - 0.62)} ${rounded(y)} Q ${rounded(x)} ${rounded(y - 0.5)} ${rounded(x + 0.62)} ${rounded(y)} Q ${rounded(x)} ${rounded(y + 0.5)} ${rounded(x - 0.62)} ${rounded(y)} Z`
  const stroke =
    kind === 'separate'
      ? `<line x1="${rounded(x - 0.72)}" y1="${rounded(y + 0.72)}" x2="${rounded(x + 0.72)}" y2="${rounded(y - 0.72)}" stroke="#ffffff" stroke-width="0.16"/>`
      : ''
  return `<circle cx="${rounded(x)}" cy="${rounded(y)}" r="1.05" fill="#85878b" stroke="#ffffff" stroke-width="0.12"/><path d="${eye}" fill="#ffffff"/><circle cx="${rounded(x)}" cy="${rounded(y)}" r="0.2" fill="#85878b"/>${stroke}`
}
