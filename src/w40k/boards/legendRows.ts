/*
 * Stacks rows into an SVG of fixed width that is as high as its rows need. The caller supplies the
 * rows and a function that draws a swatch around the middle line of its row; the helpers at the
 * end give outlines or SVG text for such swatches, placed by the same middle. Row heights are
 * added up once for the picture and once while drawing, so both places have to treat gaps alike.
 */
import { tr } from '@/i18n/tr'
import type { Ring } from './rings'
import { bigText, rounded, xmlText } from './svgText'

// Draws the legends beside the boards: rows with a swatch, a label and a line of text below it.

export const LEGEND_W = 44
/**
 * In units of the view box, like the other sizes here, so the legend scales as a whole.
 */
export const LEGEND_ROW = 3.5
export const LEGEND_PAD = 1.2
export const LEGEND_GAP = 1.1
export const LEGEND_SW = 4.6

export const SWATCH_X = LEGEND_PAD + 0.2
/**
 * The height of 2.3 in swatchBackground and the steps of 1.15 in gridSwatch match this value and
 * have to change with it.
 */
export const SWATCH_HALF = 1.15
/**
 * The swatch ends at 1.4 + 4.6 = 6, which leaves 1.5 before the text.
 */
const TEXT_X = 7.5

const LABEL_SIZE = 1.6
const LINE_SIZE = 1.28

export interface LegendRow {
  kind: string
  label?: string
  sub?: string
}

/**
 * Two rows with a gap between them need 2.4 + 3.5 + 1.1 + 3.5 = 10.5.
 */
export const legendHeight = (rows: readonly LegendRow[]): number =>
  rows.reduce((sum, { kind }) => sum + (kind === 'gap' ? LEGEND_GAP : LEGEND_ROW), 2 * LEGEND_PAD)

interface LegendLook<Row> {
  label: string
  sub: string
  swatch: (row: Row, middle: number) => string
  /** Makes a long text smaller, so that it fits into the picture. */
  fits?: boolean
  /**
   * Values for placeholders in the texts, shared by all rows.
   */
  values?: Record<string, number>
}

export function drawLegend<Row extends LegendRow>(rows: readonly Row[], look: LegendLook<Row>): string {
  const room = LEGEND_W - TEXT_X - 0.4
  const text = (y: number, key: string, wanted: number, weight: string, colour: string) => {
    const shown = tr(key, look.values)
    // Takes a character to be 0.56 of the font size wide. With a room of 36.1, a text of 50
    // characters can be at most 36.1 / 28 = 1.29 large, so a label shrinks from 1.6. The lower
    // limit of 1 avoids a division by zero for an empty text.
    const size = look.fits ? Math.min(wanted, room / Math.max(1, shown.length * 0.56)) : wanted
    // Escaping comes after measuring, because an escaped character is several characters long.
    return bigText(TEXT_X, y, size, weight, colour, xmlText(shown), 'start')
  }
  let top = LEGEND_PAD
  let drawn = ''
  for (const row of rows) {
    if (row.kind === 'gap') {
      top += LEGEND_GAP
      continue
    }
    const middle = top + LEGEND_ROW / 2
    drawn +=
      look.swatch(row, middle) +
      text(middle - 0.05, row.label ?? '', LABEL_SIZE, '600', look.label) +
      text(middle + 1.45, row.sub ?? '', LINE_SIZE, 'normal', look.sub)
    top += LEGEND_ROW
  }
  const height = legendHeight(rows).toFixed(2)
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${LEGEND_W} ${height}" font-family="sans-serif">${drawn}</svg>`
}

export const swatchRing = (middle: number): Ring => [
  [SWATCH_X, middle - SWATCH_HALF],
  [SWATCH_X + LEGEND_SW, middle - SWATCH_HALF],
  [SWATCH_X + LEGEND_SW, middle + SWATCH_HALF],
  [SWATCH_X, middle + SWATCH_HALF],
]

/** A low L shape, like the ruins and barricades on the board. */
export const sampleWall = (middle: number): Ring => [
  [SWATCH_X + 0.5, middle - 0.85],
  [SWATCH_X + 1.05, middle - 0.85],
  [SWATCH_X + 1.05, middle + 0.3],
  [SWATCH_X + 4.1, middle + 0.3],
  [SWATCH_X + 4.1, middle + 0.85],
  [SWATCH_X + 0.5, middle + 0.85],
]

export const swatchBackground = (middle: number, fill: string, more = ''): string =>
  `<rect x="${rounded(SWATCH_X)}" y="${rounded(middle - SWATCH_HALF)}" width="${LEGEND_SW}" height="2.3" rx="0.2" fill="${fill}" fill-opacity="0.9"${more}/>`

export function gridSwatch(middle: number, colour: string): string {
  const line = (x1: number, y1: number, x2: number, y2: number, outer: boolean) =>
    `<line x1="${rounded(x1)}" y1="${rounded(y1)}" x2="${rounded(x2)}" y2="${rounded(y2)}" stroke="${colour}" stroke-width="${outer ? 0.2 : 0.1}"/>`
  const [top, bottom, right] = [middle - SWATCH_HALF, middle + SWATCH_HALF, SWATCH_X + LEGEND_SW]
  const down = [0, 1, 2, 3, 4].map((step) => SWATCH_X + step * 1.15)
  const across = [0, 1, 2].map((step) => top + step * 1.15)
  return [
    ...down.map((x, step) => line(x, top, x, bottom, step % 4 === 0)),
    ...across.map((y, step) => line(SWATCH_X, y, right, y, step % 2 === 0)),
  ].join('')
}
