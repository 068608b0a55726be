/*
 * Draws the key that explains the symbols of the layout pictures. `ROWS` fixes the order and texts
 * of the entries, and `buildLegendSvg` hands them to `drawLegend` together with a function that
 * draws the sample for a row. The samples use the same drawing functions as terrain art, so they
 * change along with it. Finished pictures are cached by language and options.
 */
import { currentLanguage, trk } from '@/i18n/tr'
import {
  drawLegend,
  gridSwatch,
  LEGEND_SW,
  LEGEND_W,
  type LegendRow,
  legendHeight,
  SWATCH_X,
  sampleWall,
  swatchBackground,
  swatchRing,
} from './legendRows'
import { cached } from './pictureCache'
import type { AreaKind } from './records'
import { bigText, rounded } from './svgText'
import { areaIcon, rubble, sculptArt, type WallOrObstacle } from './terrainArt'

interface LegendOptions {
  /**
   * Only "light" makes a difference; any other value, or none, gives the dark look.
   */
  mode?: string
  board?: string
  line?: string
  /**
   * Colour of the second line of each entry; light mode uses a fixed colour instead.
   */
  text?: string
}

/**
 * `role` belongs to "sculpt", `icon` to "icon" and `letter` to "obj". If one is missing, the
 * sample falls back to a wall, the "single" icon or an empty letter.
 */
interface Row extends LegendRow {
  kind: 'sculpt' | 'plate' | 'icon' | 'obj' | 'grid' | 'gap'
  role?: WallOrObstacle
  icon?: AreaKind
  letter?: 'H' | 'C' | 'E'
}

/**
 * The texts aren't shrunk to fit, so translations can have at most 40 characters for a label and 50 for the line below.
 */
const ROWS: readonly Row[] = [
  {
    kind: 'sculpt',
    role: 'wall',
    label: trk('Dense terrain'),
    sub: trk('Ruin walls. Hides units, stops vehicles'),
  },
  {
    kind: 'sculpt',
    role: 'obst',
    label: trk('Light terrain'),
    sub: trk('Barricades and rubble. Cover, but no obstacle'),
  },
  { kind: 'plate', label: trk('Terrain plate'), sub: trk('The footprint the piece stands on') },
  {
    kind: 'icon',
    icon: 'single',
    label: trk('Single terrain area'),
    sub: trk('These plates form one terrain area'),
  },
  {
    kind: 'icon',
    icon: 'separate',
    label: trk('Separate terrain areas'),
    sub: trk('Each of these plates is its own terrain area'),
  },
  { kind: 'gap' },
  { kind: 'obj', letter: 'H', label: trk('Home objective'), sub: trk('Inside a deployment zone') },
  { kind: 'obj', letter: 'C', label: trk('Central objective'), sub: trk('The middle of the board') },
  { kind: 'obj', letter: 'E', label: trk('Expansion objective'), sub: trk('Out in no man’s land') },
  { kind: 'gap' },
  { kind: 'grid', label: trk('Grid'), sub: trk('Every 1 inch, heavier every 6') },
]

/**
 * Depends on the rows alone, so one ratio fits the picture whatever its options.
 */
export const terrainLegendAspect = (): number => LEGEND_W / legendHeight(ROWS)

/**
 * The language is part of the key because the picture contains translated texts. The options are
 * compared as JSON, so the same fields in another order are stored as a second picture.
 */
export const terrainLegendSvg = (options: LegendOptions = {}): string =>
  cached(`K:${currentLanguage()}|${JSON.stringify(options)}`, () => buildLegendSvg(options))

/**
 * Both colours stay the same in light mode for the samples; only the texts beside them change.
 */
const SLAB = '#5a6470'
const BRIGHT = '#e8eff7'

export function buildLegendSvg({
  mode,
  board = '#14181d',
  line = '#3a4048',
  text = '#aab2bc',
}: LegendOptions = {}): string {
  const light = mode === 'light'
  const x = SWATCH_X + LEGEND_SW / 2
  // `middle` is the height of the row's centre line; samples are centred on it and on `x`.
  const swatch = (row: Row, middle: number): string => {
    switch (row.kind) {
      case 'sculpt': {
        const art = sculptArt(sampleWall(middle), row.role ?? 'wall')
        // Later SVG elements cover earlier ones, so the background must come first and the details
        // last.
        return swatchBackground(middle, SLAB) + art.base + art.body + art.detail
      }
      case 'plate':
        return (
          swatchBackground(middle, SLAB, ' stroke="#000000" stroke-opacity="0.35" stroke-width="0.14"') +
          rubble('legend-plate', swatchRing(middle), 0.7)
        )
      case 'icon':
        return areaIcon(x, middle, row.icon ?? 'single')
      case 'obj': {
        // Ends the tag with "/>", so it has to be the last part of either shape.
        const look = `fill="${board}" stroke="${BRIGHT}" stroke-width="0.22"/>`
        // Expansion objectives are squares standing on a corner: a side of 2.5 reaches about 1.77
        // from the centre, against 1.45 for the circles.
        const shape =
          row.letter === 'E'
            ? `<rect x="${rounded(x - 1.25)}" y="${rounded(middle - 1.25)}" width="2.5" height="2.5" transform="rotate(45 ${rounded(x)} ${rounded(middle)})" ${look}`
            : `<circle cx="${rounded(x)}" cy="${rounded(middle)}" r="1.45" ${look}`
        return shape + bigText(x, middle + 0.62, 1.75, 'bold', BRIGHT, row.letter ?? '')
      }
      case 'grid':
        return gridSwatch(middle, line)
      case 'gap':
        return ''
    }
  }
  return drawLegend(ROWS, { label: light ? '#1c2430' : BRIGHT, sub: light ? '#55647a' : text, swatch })
}
