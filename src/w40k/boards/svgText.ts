import { escapedText, withoutInvalidXmlCharacters } from '@/basics/markup'
import { channelsOf } from '@/theme/colour'
import type { Ring } from './rings'

/** A number for the SVG text, rounded to two decimals. */
export const rounded = (n: number): string => String(Math.round(n * 100) / 100)

export const pointsAttr = (points: Ring): string =>
  points.map(([x, y]) => `${rounded(x)},${rounded(y)}`).join(' ')

/** Escapes a text, since names come from other phones. */
export const xmlText = (text: string): string => escapedText(withoutInvalidXmlCharacters(text))

/** Makes a colour safe for an attribute, since it can come from another phone. */
export const xmlColour = (colour: string): string => colour.replace(/["<>&]/g, '')

/**
 * Text drawn ten times as large and scaled down, because very small font sizes render unevenly. `content` must be
 * escaped.
 */
export const bigText = (
  x: number,
  y: number,
  size: number,
  weight: string,
  fill: string,
  content: string,
  anchor: 'start' | 'middle' = 'middle',
): string =>
  `<g transform="translate(${rounded(x)} ${rounded(y)}) scale(0.1)"><text x="0" y="0" text-anchor="${anchor}" font-size="${size * 10}" font-weight="${weight}" fill="${fill}">${content}</text></g>`

/** Widths of bold capitals, in ems. */
const GLYPH_WIDTHS = new Map(
  Object.entries({
    ABCDHKNRU: 0.722,
    EPSVXY: 0.667,
    FLTZ: 0.611,
    GOQ: 0.778,
    I: 0.278,
    J: 0.556,
    M: 0.833,
    W: 0.944,
    ' ’.,/': 0.278,
    "'": 0.238,
    '…': 1,
    ':;-!()': 0.333,
    '&': 0.722,
    '?': 0.611,
    '@': 0.975,
    '#_': 0.556,
    '+': 0.584,
  }).flatMap(([glyphs, width]) => [...glyphs].map((glyph) => [glyph, width] as const)),
)

const FIRST_WIDE_LETTER = 0x1100

function glyphWidth(character: string): number {
  const base = character.normalize('NFD').charAt(0)
  const known = GLYPH_WIDTHS.get(character) ?? GLYPH_WIDTHS.get(base)
  if (known !== undefined) return known
  if (/\d/.test(base)) return 0.556
  return character.codePointAt(0)! >= FIRST_WIDE_LETTER ? 1 : 0.778
}

export function boldCapsWidth(text: string, size: number): number {
  let width = 0
  for (const character of text) width += glyphWidth(character)
  return width * size
}

/** Fits a label centred on `mid` between `lo` and `hi`: moves it, and shrinks it if necessary. */
export function fitEdgeLabel(text: string, size: number, mid: number, lo: number, hi: number, pad = 0.8) {
  const width = boldCapsWidth(text, size)
  const room = hi - lo - 2 * pad
  const halfW = Math.min(width, room) / 2 + pad
  return {
    size: width > room ? (size * room) / width : size,
    halfW,
    mid: Math.min(Math.max(lo + halfW, mid), hi - halfW),
  }
}

/** Makes a colour stand out from its background: darker in light mode, otherwise lighter. */
export function lift(colour: string, mode?: string): string {
  const rgb = channelsOf(colour)
  if (!rgb) return colour
  const [target, share] = mode === 'light' ? [0, 0.25] : [255, 0.35]
  const lifted = rgb.map((channel) => Math.round(channel + (target - channel) * share))
  return `#${lifted.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`
}
