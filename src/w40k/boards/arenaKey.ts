/*
 * Builds the SVG legend of the arena map and reports its aspect ratio. Both are derived from one
 * table of rows, so the space reserved on a page matches the picture. A request goes through the
 * cache shared with the map itself. On a miss, drawLegend gets the rows along with a callback that
 * paints the little picture of each row around a given middle height. Samples of walls, gaps,
 * planks and rubble come from the map's own drawing helpers, which keeps the two alike.
 */
import { currentLanguage, trk } from '@/i18n/tr'
import { ARENA } from './arena'
import { ARENA_ATTACKER, ARENA_PALETTE, cachedArena, lookOf, UPPER_FLOOR_COLOURS } from './arenaLook'
import { planks, wallGapLegendSwatch } from './arenaSvg'
import {
  drawLegend,
  gridSwatch,
  LEGEND_SW,
  LEGEND_W,
  type LegendRow,
  legendHeight,
  SWATCH_HALF,
  SWATCH_X,
  sampleWall,
  swatchBackground,
  swatchRing,
} from './legendRows'
import type { Ring } from './rings'
import { bigText, pointsAttr, rounded } from './svgText'
import { rubble, sculptArt, type WallOrObstacle } from './terrainArt'

interface ArenaLegendRow extends LegendRow {
  /**
   * 'gap' is an empty spacer row without a label. The gap in a home wall is 'sill'.
   */
  kind: WallOrObstacle | 'sill' | 'ruin' | 'footprint' | 'obj' | 'zone' | 'grid' | 'gap'
  /**
   * Only 'obj' rows read shape and letter. Without a shape the row gets a circle, without a letter
   * an empty text.
   */
  shape?: 'circle' | 'diamond'
  letter?: 'H' | 'C' | 'E'
}

export const ARENA_KEY_ROWS: readonly ArenaLegendRow[] = [
  { kind: 'wall', label: trk('Dense terrain'), sub: trk('Walls over 2" tall: Dense and Solid') },
  { kind: 'obst', label: trk('Light terrain'), sub: trk('The short legs, under 2" tall') },
  { kind: 'sill', label: trk('Gap in a home wall'), sub: trk('Lower, but still Dense') },
  { kind: 'ruin', label: trk('Ruin'), sub: trk('Plunging Fire from the upper floor') },
  {
    kind: 'footprint',
    label: trk('Objective footprint'),
    sub: trk('Its wall is part of it: touching it counts'),
  },
  { kind: 'gap' },
  {
    kind: 'obj',
    shape: 'circle',
    letter: 'H',
    label: trk('Home objective'),
    sub: trk('Inside a deployment zone'),
  },
  {
    kind: 'obj',
    shape: 'circle',
    letter: 'C',
    label: trk('Central objective'),
    sub: trk('Open ground: no cover, hides nothing'),
  },
  {
    kind: 'obj',
    shape: 'diamond',
    letter: 'E',
    label: trk('Expansion objective'),
    sub: trk('Behind a side wall, across the midline'),
  },
  { kind: 'gap' },
  { kind: 'zone', label: trk('Deployment zone'), sub: trk('{n}" deep from its own player’s edge') },
  { kind: 'grid', label: trk('Grid'), sub: trk('Every 1 inch, heavier every 6') },
]

/**
 * Width over height. The test expects 44 / 39.6, so adding or removing a row changes this value
 * too.
 */
export const arenaLegendAspect = (): number => LEGEND_W / legendHeight(ARENA_KEY_ROWS)

/**
 * The leading K keeps these keys apart from those of the map, which start with the language and
 * share the same cache. The language is part of the key because the picture contains translated
 * text.
 */
export const arenaLegendSvg = (options: { mode?: string } = {}): string =>
  cachedArena(`K|${currentLanguage()}|${JSON.stringify(options)}`, () => buildArenaLegend(options.mode))

/**
 * Leaves out the shadow layer that sculptArt also returns. Base, body and detail must stay in this
 * order, as later markup paints over earlier.
 */
function art(ring: Ring, role: WallOrObstacle): string {
  const { base, body, detail } = sculptArt(ring, role)
  return base + body + detail
}

function buildArenaLegend(mode?: string): string {
  const look = lookOf(mode)
  const palette = ARENA_PALETTE[look]
  const x = SWATCH_X
  const mid = x + LEGEND_SW / 2

  const swatch = (row: ArenaLegendRow, ym: number): string => {
    const top = ym - SWATCH_HALF
    switch (row.kind) {
      case 'wall':
      case 'obst':
        return swatchBackground(ym, palette.slab) + art(sampleWall(ym), row.kind)
      case 'sill':
        return swatchBackground(ym, palette.slab) + wallGapLegendSwatch(x + 0.4, ym - 0.45)
      case 'ruin':
        return [
          swatchBackground(ym, palette.slab),
          rubble('arena-key-ruin', swatchRing(ym), 0.7),
          `<rect x="${rounded(x + 0.5)}" y="${rounded(ym - 0.8)}" width="3.2" height="1.3" fill="${UPPER_FLOOR_COLOURS[look]}"/>`,
          planks(x + 0.5, x + 3.65, ym - 0.7, ym + 0.4),
        ].join('')
      case 'footprint': {
        // Upper half of a disc: 21 points in steps of 9 degrees from 180 to 360. As y grows
        // downwards in SVG, k = 10 (270 degrees) is the top, and closing the polygon draws the
        // flat side at ym + 0.75.
        const disc = Array.from({ length: 21 }, (_, k) => {
          const angle = ((180 + 9 * k) * Math.PI) / 180
          return [mid + 1.9 * Math.cos(angle), ym + 0.75 + 1.9 * Math.sin(angle)] as const
        })
        const wall: Ring = [
          [x + 0.1, ym + 0.6],
          [x + 4.5, ym + 0.6],
          [x + 4.5, ym + 1.1],
          [x + 0.1, ym + 1.1],
        ]
        return (
          `<polygon points="${pointsAttr(disc)}" fill="${palette.slab}" fill-opacity="0.85" stroke="#000000" stroke-opacity="0.35" stroke-width="0.12"/>` +
          art(wall, 'wall')
        )
      }
      case 'zone':
        // The legend isn't given the players' colours, so this row uses the default attacker
        // colour whatever the map shows.
        return (
          `<rect x="${rounded(x)}" y="${rounded(top)}" width="${LEGEND_SW}" height="2.3" fill="${ARENA_ATTACKER}" fill-opacity="0.3"/>` +
          `<line x1="${rounded(x)}" y1="${rounded(ym + SWATCH_HALF)}" x2="${rounded(x + LEGEND_SW)}" y2="${rounded(ym + SWATCH_HALF)}" stroke="${ARENA_ATTACKER}" stroke-width="0.22"/>`
        )
      case 'grid':
        return gridSwatch(ym, palette.line)
      case 'obj': {
        // Ends with the closing of the tag, so both shapes below must put it last.
        const fill = `fill="${palette.board}" stroke="${palette.bright}" stroke-width="0.22"/>`
        const shape =
          row.shape === 'diamond'
            ? `<rect x="${rounded(mid - 1.1)}" y="${rounded(ym - 1.1)}" width="2.2" height="2.2" transform="rotate(45 ${rounded(mid)} ${rounded(ym)})" ${fill}`
            : `<circle cx="${rounded(mid)}" cy="${rounded(ym)}" r="1.35" ${fill}`
        return shape + bigText(mid, ym + 0.58, 1.6, 'bold', palette.bright, row.letter ?? '')
      }
      // Each kind needs a case that returns a string, as nothing follows the switch.
      case 'gap':
        return ''
    }
  }
  const values = { n: ARENA.zone }
  return drawLegend(ARENA_KEY_ROWS, { label: palette.bright, sub: palette.text, swatch, fits: true, values })
}
