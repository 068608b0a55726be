import { SMALLEST_TEXT } from '@/theme/tokens'

/** Width that a figure needs in its cell: letters of this font are a little wider than half the font size. */
export const figureRoom = (text: string, size: number): number => text.length * (0.56 * size + 0.5) + 4

/** The font size at which a figure fits its cell; undefined if it fits as it is. Lines may break at spaces. */
export function fittedFigureSize(text: string, room: number | undefined, size: number): number | undefined {
  const word = text.split(/\s+/).reduce((longest, next) => (next.length > longest.length ? next : longest))
  if (!room || figureRoom(word, size) <= room) return undefined
  const fitting = Math.floor((room - 4 - 0.5 * word.length) / (0.56 * word.length))
  return Math.max(SMALLEST_TEXT, fitting)
}
