/*
 * Builds a shareable battle picture as plain data: texts with positions and styles, which
 * something else has to render. A draft passes through `drawHeader` and `drawCell`, which add to
 * its `texts` through `write`, so the order of calls is the order of the array. `finished` comes
 * last, since only then is the lowest text known, and turns the draft into a picture with a
 * height. Coordinates are absolute, and the caller chooses the `y` of cells and footer.
 */
import { tr } from '@/i18n/tr'
import { DarkPalette } from '@/theme/tokens'
import { formatBattleDate } from './battleDate'
import { fittedText } from './pictureText'
import type { BySide, Side } from './sides'

// The picture that a player shares of a battle: a band with both armies' art, and texts below. It is dark in every
// mode.

export const PICTURE_WIDTH = 760
export const ART_BAND_HEIGHT = 300
export const PICTURE_MIDDLE = PICTURE_WIDTH / 2
/**
 * Both edges keep a margin of 40: 760 - 40 = 720. The opponent's texts end at their edge instead
 * of starting there.
 */
export const TEXT_EDGE_X: BySide<number> = { me: 40, opponent: 720 }

/** Left edges of the two columns of cells. */
export const CELL_LEFT_X: BySide<number> = { me: 40, opponent: 392 }
/**
 * The columns span 40 to 368 and 392 to 720, so they leave a gap of 24 and end at the opponent's
 * text edge.
 */
export const CELL_WIDTH = 328
export const CELL_HEIGHT = 54
export const SMALL_LINE_HEIGHT = 19

const SIDES: readonly Side[] = ['me', 'opponent']
/**
 * Names may reach from 40 to 362 and from 398 to 720, so two long ones still stay 36 apart.
 */
const NAME_WIDTH = 322

const { text: PLAIN, textMuted, textSecondary } = DarkPalette

export interface PictureTextStyle {
  size: number
  colour: string
  weight?: 600 | 700
  spacing?: number
  anchor?: 'middle' | 'end'
}

export interface PictureText extends PictureTextStyle {
  text: string
  x: number
  y: number
}

export interface SummaryPicture {
  height: number
  accents: BySide<string>
  texts: PictureText[]
  rules: { y: number; colour: string }[]
}

/** A picture that is still being drawn, so its height isn't known yet. */
export type PictureDraft = Omit<SummaryPicture, 'height'>

export function write(
  { texts }: PictureDraft,
  text: string | undefined,
  x: number,
  y: number,
  style: PictureTextStyle,
): void {
  // Skips undefined and empty texts, so callers can pass optional ones unchecked. A score of 0
  // still appears, because `drawHeader` passes it as the string "0".
  if (text) texts.push({ text, x, y, ...style })
}

interface PictureHead {
  title: string
  date: string
  /** Size of the battle. */
  size: string | undefined
  result: { word: string; colour: string }
  /** Text below "vs" that says what the scores count. */
  counted: PictureTextStyle & { text: string | undefined; y: number }
  sides: BySide<{ name: string; army: string; score: number }>
}

/** Draws the texts on the band with both armies' art. */
export function drawHeader(
  draft: PictureDraft,
  { title, date, size, result, counted, sides }: PictureHead,
): void {
  const { accents } = draft
  write(draft, 'QUORVEL', TEXT_EDGE_X.me, 44, { size: 30, weight: 700, colour: accents.me })
  write(draft, title, TEXT_EDGE_X.me, 72, { size: 16, spacing: 3, colour: textMuted })
  const right = { size: 16, anchor: 'end' } as const
  write(draft, formatBattleDate(date), TEXT_EDGE_X.opponent, 44, { ...right, colour: textSecondary })
  write(draft, size, TEXT_EDGE_X.opponent, 72, { ...right, colour: textMuted })

  const middle = { anchor: 'middle' } as const
  const headline = { ...middle, size: 34, weight: 700, spacing: 2, colour: result.colour } as const
  write(draft, result.word.toUpperCase(), PICTURE_MIDDLE, 150, headline)
  write(draft, 'vs', PICTURE_MIDDLE, 256, { ...middle, size: 22, colour: textMuted })
  // `y` is a position, so it is split off here, and the rest holds only style.
  const { text, y, ...style } = counted
  write(draft, text, PICTURE_MIDDLE, y, { ...middle, ...style })

  for (const side of SIDES) {
    const { name, army, score } = sides[side]
    const x = TEXT_EDGE_X[side]
    const anchor = side === 'me' ? undefined : 'end'
    // The size and weight given for fitting must match those drawn below, or the name could
    // outgrow its width.
    const shown = fittedText(name, NAME_WIDTH, 20, { bold: true })
    write(draft, shown, x, 196, { anchor, size: 20, weight: 600, colour: PLAIN })
    write(draft, fittedText(army, NAME_WIDTH, 14), x, 218, { anchor, size: 14, colour: textSecondary })
    write(draft, String(score), x, 272, { anchor, size: 56, weight: 700, colour: accents[side] })
  }
}

interface Cell {
  label: string
  value: string
  colour?: string
  more?: string[]
}

export function drawCell(
  draft: PictureDraft,
  side: Side,
  y: number,
  { label, value, colour = PLAIN, more = [] }: Cell,
): void {
  const x = CELL_LEFT_X[side]
  // Capitals are usually wider, so the label is converted before it is fitted, with the same
  // spacing as it is drawn.
  const head = fittedText(label.toUpperCase(), CELL_WIDTH, 13, { spacing: 1 })
  write(draft, head, x, y, { size: 13, spacing: 1, colour: textMuted })
  write(draft, fittedText(value, CELL_WIDTH, 17, { bold: true }), x, y + 23, {
    size: 17,
    weight: 600,
    colour,
  })
  // Extra lines start 44 below `y` and follow every 19: the second is at `y` + 63.
  for (const [at, line] of more.entries())
    write(draft, fittedText(line, CELL_WIDTH, 13), x, y + 44 + at * SMALL_LINE_HEIGHT, {
      size: 13,
      colour: textSecondary,
    })
}

/** Adds the footer at the height `foot`, and ends the picture below it. */
export function finished(draft: PictureDraft, foot: number): SummaryPicture {
  write(draft, tr('Generated with Quorvel'), PICTURE_MIDDLE, foot, {
    size: 13,
    colour: textMuted,
    anchor: 'middle',
  })
  const { accents, texts, rules } = draft
  // The arrays are the draft's own, not copies, so later writes to the draft would also change
  // this picture.
  return { height: foot + 40, accents, texts, rules }
}
