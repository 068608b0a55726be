import { isKotcSizeName } from '@/w40k/lists/formats/kotc'
import type { ParsedArmy, ParsedUnit } from './parsedArmy'

// Patterns that the texts of different tools have in common.

/** Longer lines are ignored. No tool writes them, and the patterns would take too long. */
const MAX_LINE = 2000

export const listLines = (text: string): string[] =>
  text
    .replace(/\r/g, '')
    .split('\n')
    .filter((line) => line.length <= MAX_LINE)

/** The number in "2,000", "2.000" or "2 000". */
export const numberIn = (digits: string): number => Number(digits.replace(/\D/g, ''))

// ---- Marks within a line ----

export const isWarlordMark = (item: string): boolean => /^[\s([]*warlord[\s)\].:]*$/i.test(item)

const TOOL_BULLET = /^\s*(?:[•◦▪·‣*]|[–—-]+|\.\s|\[[ x]\])\s*/i
/** Signs that players use as bullets, but also before a name that they give a unit. */
const ARROW_OR_EMOJI = /^\s*(?:[\u2190-\u27bf]|[\ud83c-\ud83e][\udc00-\udfff])\ufe0f?\s*/
const BULLET = new RegExp(`${TOOL_BULLET.source}|${ARROW_OR_EMOJI.source}`, 'i')

export const hasStandardBullet = (line: string): boolean => TOOL_BULLET.test(line)
export const isBullet = (line: string): boolean => BULLET.test(line)
/** Removes up to two bullets, as in "- [x] 10 Boyz" and "- 🔥 10 Boyz". */
export const stripBullet = (line: string): string => line.replace(BULLET, '').replace(BULLET, '').trim()
export const isIndented = (line: string): boolean => /^\s/.test(line)
export const indentOf = (line: string): number => line.length - line.trimStart().length

// ---- Points ----

export interface PricedLine {
  name: string
  points?: number
  /** The text after the points. */
  rest: string
}

const PRICE =
  /(?:[([]\s*)?(?<![\d,.])((?<=[([]\s?)\d{1,2}\s\d{3}|\d[\d,.]*)\s*(?:pts?|points?)\b\.?\s*[)\]]?/gi
/**
 * Matches points that are a bare number: "Captain 95", "Captain @95". Smaller numbers count models, "12:30" is a time,
 * and "UR-025" a name.
 */
const NUMBER = /(?:[\s([@–—-]|(?<!\d):)([1-9]\d{1,3})[)\]]?$/
/**
 * Matches points before other text: "Captain (95): Warlord", "Captain 95 (Warlord)", "Captain 95 Warlord", "Boyz (10)
 * 85: Big choppa", "Boyz 85 with big choppa".
 */
const NUMBER_WITHIN =
  /[([]\s?(?!1\d\D|20\D)(\d{2,4})\s?[)\]](?=[\s:])|\s(\d{2,4})(?=\s*(?:[([:]|\/\/)|\s[–—-]\s|\s+(?:warlord\b|(?:with|w\/)\s))/i
const NO_UNIT = /(?:\b(?:total|limit|size|army points)|^points)[\W\d]*$/i

/**
 * Reads "Captain (95 pts)" or "Captain - 95 pts". What follows the points must match `rest`; by default, nothing may
 * follow.
 */
export function pricedLine(line: string, rest = /^\s*$/): PricedLine | undefined {
  const text = line.trim()
  const priced = (at: number, length: number, digits = ''): PricedLine | undefined => {
    const before = text.slice(0, at).trimEnd()
    // Keep a dash before brackets: the title of a list without detachments ends with one.
    const name = /^[([]/.test(text.slice(at)) ? before : before.replace(/[\s–—:,/|.=@-]+$/, '')
    const after = text.slice(at + length)
    const valid = /\p{L}/u.test(name) && !name.endsWith('+') && !NO_UNIT.test(name) && rest.test(after)
    return valid ? { name, points: numberIn(digits), rest: after.trim() } : undefined
  }
  for (const match of text.matchAll(PRICE)) {
    const found = priced(match.index, match[0].length, match[1])
    if (found) return found
  }
  const bare = NUMBER.exec(text) ?? NUMBER_WITHIN.exec(text)
  const digits = bare?.[1] ?? bare?.[2]
  const points = Number(digits)
  return bare && points > 20 && points % 5 === 0 ? priced(bare.index, bare[0].length, digits) : undefined
}

/** Matches points before the name: "95pts Captain", "85 - 10x Boyz", but not "25 points left". */
const PRICE_FIRST =
  /^\s*(?:\d+[.)]\s+)?(\d{2,4})(?:\s?(?:pts?|points?)\b\.?\s*[:–—-]?|\s+[–—-])\s*(?!(?:left|of|over|short|spare|to|under)\b)((?:\d+(?:\s?[x×]\s*|\S*\s+))?\p{L}.*)$/iu

function pricedBefore(line: string): PricedLine | undefined {
  const [, digits, name = ''] = PRICE_FIRST.exec(line) ?? []
  const points = Number(digits)
  return points > 20 && points % 5 === 0 ? { name, points, rest: '' } : undefined
}

/** Whether a line gives the total: "Total: 1995/2000 pts", "1995/2000", "= 1995". */
export function isTotalLine(line: string): boolean {
  const words = line.toLowerCase().replace(/[^\p{L}+]/gu, '')
  return /^(?:total)?(?:points?|pts)*$/.test(words) && /total|^\s*=|\d{3}\s*\/\s*\d/i.test(line)
}

/** Longer texts before the points aren't searched for a unit's name, since trying each part would take too long. */
export const LONGEST_UNIT_TEXT = 300

/** Anything that costs at least this much may be a whole list, not a unit. */
export const SMALLEST_LIST_POINTS = 500

/** Reads the line of a unit. Wargear may follow the points. */
export const unitLine = (line: string): PricedLine | undefined =>
  pricedLine(line, /^\s*(?:$|:)/) ?? pricedLine(line, /^/) ?? pricedBefore(line)

/** Whether a line gives details of the unit above it. */
export const isBulletedDetail = (line: string): boolean =>
  hasStandardBullet(line) || (isBullet(line) && !unitLine(line))

export const ENHANCEMENT_LABEL = /^\s*(?:enhancements?|upgrades?)\s*:/i
const ADDED_POINTS = /\(\s*\+\s*\d[\d,]*\s*(?:pts?|points?)\s*\)$/i

/** The name in "Crown (+25 pts)". Added points mark an Enhancement. Undefined for a text without them. */
export function nameBeforeAddedPoints(text: string): string | undefined {
  const trimmed = text.trimEnd()
  const note = ADDED_POINTS.exec(trimmed)
  return note ? trimmed.slice(0, note.index).trim() : undefined
}

export const withoutAddedPoints = (text: string): string => nameBeforeAddedPoints(text) ?? text.trim()

/** Matches a price at the end: "Killsaw (5 pts)". */
const PRICE_NOTE = /\s*[([]\s*\+?\s*\d[\d,]*\s*(?:pts?|points?)\s*[)\]]$/i

/** The text without a price at its end. */
export const withoutPrice = (text: string): string => text.trimEnd().replace(PRICE_NOTE, '')

// ---- Battle sizes ----

/** The points limit in "Strike Force (2,000 Point limit)", "Onslaught (3000 pts)" or "Incursion 1000 points". */
export function readSizeLimit(text: string): number | undefined {
  const [, limit, points] =
    /(\d[\d,.]*)\s*(?:(?:points?|pts?)\s*)?limit|[(\s](\d[\d,.\s]*)(?:pts?|points?)\b/i.exec(text) ?? []
  const figure = limit ?? points
  return figure === undefined ? undefined : numberIn(figure)
}

export const isSizeLine = (line: string): boolean =>
  /^(?:battle size\s*:|(?:\d\.\s*)?(?:combat patrol|incursion|strike force|onslaught|king of the colosseum|kotc)\b)/i.test(
    stripBullet(line),
  )

/** The name without a nickname that the player has added: "Captain “Bob” with Jump Pack". */
export const withoutNickname = (name: string): string => name.replace(/\s*["“„«][^"“”„«»]+["“”»]/, '')

/** A title's pieces, which may be the list's name, its faction, its detachments and its disposition. */
export const titlePieces = (title: string): string[] =>
  title.split(/\s[-–—|/](?:\s|$)|,/).flatMap((piece) => piece.trim() || [])

/** Sets the points limit and game type from a text such as "Strike Force (2000 points)". */
export function applyDeclaredSize(army: ParsedArmy, text: string): void {
  const limit = readSizeLimit(text)
  if (limit !== undefined) {
    army.pointsLimit = limit
    army.pointsLimitDeclared = true
  }
  if (isKotcSizeName(text)) army.gameType = 'kotc'
}

/** Matches a heading above units: "Other datasheets", "HQ", "Others". */
const HEADING =
  /^(?:epic hero(?:es)?|characters?|battleline|infantry|mounted|beasts?|swarms?|monsters?|vehicles?|(?:dedicated )?transports?|fortifications?|(?:allied|attached) units|allie[sd]|others?|other datasheets|hq|troops|elites|fast attack|heavy support)\s*:?$/i

export const isHeading = (line: string): boolean => HEADING.test(stripBullet(line))

/** The fields that a heading sets for all units below it. */
export const unitFieldsOfHeading = (heading: string): Pick<ParsedUnit, 'allied'> =>
  /^allie/i.test(stripBullet(heading)) ? { allied: true } : {}

// ---- Labelled lines ----

/** The text after a label such as "Battle Size:". Undefined if the line doesn't have the label. */
export function labelledText(line: string, label: RegExp): string | undefined {
  const match = label.exec(line)
  return match ? line.slice(match.index + match[0].length).trim() : undefined
}

export const SIZE_LABEL = /^\s*battle size:/i
const DISPOSITION_LABEL = /^\s*force dispositions?\s*:/i

/** Reads the disposition. The alternatives that may follow it are ignored. */
export function dispositionIn(line: string): string | undefined {
  return labelledText(line, DISPOSITION_LABEL)?.split(',')[0]?.trim() || undefined
}
