import { isKotcSizeName } from '@/w40k/lists/formats/kotc'
import type { ParsedArmy } from './parsedArmy'

/** What the texts of the different tools have in common. */

/** No tool writes a longer line, and patterns would take their time over it. */
const MAX_LINE = 2000

export const listLines = (text: string): string[] =>
  text
    .replace(/\r/g, '')
    .split('\n')
    .filter((line) => line.length <= MAX_LINE)

export const numberIn = (digits: string): number => Number(digits.replace(/,/g, ''))

// ---- Marks within a line ----

export const isWarlordMark = (item: string): boolean => /^\s*warlord\s*[:.]?\s*$/i.test(item)

export const withoutWarlordMark = (text: string): string =>
  text
    .split(',')
    .filter((item) => !isWarlordMark(item))
    .join(',')

export const isBullet = (line: string): boolean => /^\s*[•◦▪·‣]/.test(line)
export const stripBullet = (line: string): string => line.replace(/^\s*[•◦▪·‣]/, '').trim()
export const isIndented = (line: string): boolean => /^\s/.test(line)

// ---- Points ----

export interface PricedLine {
  name: string
  points: number
  /** What follows the points. */
  rest: string
}

const IN_PARENTHESES = /\((\d[\d,]*)\s*(?:pts?|points?)\s*\)/gi
const IN_ANY_BRACKETS = /[([](\d[\d,]*)\s*(?:pts?|points?)\s*[)\]]/gi

/** "Captain (95 pts)", where what follows the points satisfies `rest`; by default nothing may. */
export function pricedLine(
  line: string,
  { rest = /^\s*$/, brackets = false }: { rest?: RegExp; brackets?: boolean } = {},
): PricedLine | undefined {
  for (const match of line.matchAll(brackets ? IN_ANY_BRACKETS : IN_PARENTHESES)) {
    const after = line.slice(match.index + match[0].length)
    const name = line.slice(0, match.index).trim()
    if (name && rest.test(after)) return { name, points: numberIn(match[1]!), rest: after.trim() }
  }
  return undefined
}

/** Items behind a colon, or nothing. */
export const INLINE_ITEMS = /^\s*(?:$|:)/

const ADDED_POINTS = /\(\s*\+\s*\d[\d,]*\s*(?:pts?|points?)\s*\)$/i

/** "Crown (+25 pts)" is an Enhancement: the name without the points, or nothing. */
export function nameWithAddedPoints(text: string): string | undefined {
  const trimmed = text.trimEnd()
  const note = ADDED_POINTS.exec(trimmed)
  return note ? trimmed.slice(0, note.index).trim() : undefined
}

export const withoutAddedPoints = (text: string): string => nameWithAddedPoints(text) ?? text.trim()

// ---- Battle sizes ----

/** "Strike Force (2,000 Point limit)", "Onslaught (3000 pts)" */
export function readSizeLimit(text: string): number | undefined {
  const [, limit, inParentheses] =
    /(\d[\d,]*)\s*(?:(?:points?|pts?)\s*)?limit|\((\d[\d,]*)\s*(?:pts?|points?)\s*\)/i.exec(text) ?? []
  const figure = limit ?? inParentheses
  return figure === undefined ? undefined : numberIn(figure)
}

export const isSizeLine = (line: string): boolean =>
  /^\s*(?:combat patrol|incursion|strike force|onslaught|king of the colosseum|kotc)\b/i.test(line)

/** Takes the declared size from its text. */
export function readSize(army: ParsedArmy, text: string): void {
  const limit = readSizeLimit(text)
  if (limit !== undefined) {
    army.pointsLimit = limit
    army.pointsLimitDeclared = true
  }
  if (isKotcSizeName(text)) army.gameType = 'kotc'
}

// ---- Labelled lines ----

/** The text behind a label such as "Battle Size:", which is to be given in lower case. */
export function labelledText(line: string, label: RegExp): string | undefined {
  const match = label.exec(line)
  return match ? line.slice(match.index + match[0].length).trim() : undefined
}

export const SIZE_LABEL = /^\s*battle size:/i
const DISPOSITION_LABEL = /^\s*force dispositions?\s*:/i

/** A disposition is followed by its alternatives. */
export function dispositionIn(line: string): string | undefined {
  return labelledText(line, DISPOSITION_LABEL)?.split(',')[0]?.trim() || undefined
}
