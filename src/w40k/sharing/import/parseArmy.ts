import { cleanPastedText } from '@/lists/pastedText'
import { PATROL_TYPE } from '@/w40k/lists/formats/patrols'
import { patrolNameFromLine } from '@/w40k/lists/formats/patrolText'
import { parseBattleScribe } from './battleScribe'
import { isDiscordPost, parseDiscord } from './discord'
import type { LexiconFactory } from './findUnitLines'
import {
  firstListAboveOwn,
  firstListFromNewRecruit,
  firstListIfOwn,
  firstListInText,
} from './firstListInText'
import { linesFromListForgeTitle, listForgeTitle, parseListForge } from './listForge'
import { listLines, pricedLine } from './listLines'
import { parseNewRecruit } from './newRecruit'
import { parseGwArmy } from './officialApp'
import { parseQuorvel, parseQuorvelUnitLine } from './ownText'
import { emptyArmy, type ListFormat, type ParsedArmy } from './parsedArmy'
import { plainLines } from './pastedText'
import { parseRosterizer } from './rosterizer'
import { parseWarOrgan } from './warOrgan'

const READERS: Record<ListFormat, (text: string, lexiconOf?: LexiconFactory) => ParsedArmy> = {
  gw: parseGwArmy,
  nr: parseNewRecruit,
  listforge: parseListForge,
  warorgan: parseWarOrgan,
  battlescribe: parseBattleScribe,
  rosterizer: parseRosterizer,
  quorvel: parseQuorvel,
  discord: parseDiscord,
}

/** Formats that are simple enough to be typed or edited by hand. */
const WRITTEN_BY_HAND: readonly ListFormat[] = ['gw', 'nr', 'listforge', 'warorgan']

export const isBattleScribe = (text: string): boolean =>
  /battlescribeversion=|net\/schema\/rosterschema/i.test(text)

const isRosterizer = (text: string): boolean =>
  text.trimStart().startsWith('{') && (text.includes('"Roster§Roster"') || /"classIdentity"\s*:/.test(text))

function isOwnText(lines: readonly string[]): boolean {
  const some = (pattern: RegExp) => lines.some((line) => pattern.test(line))
  return (
    some(/^\s*built with quorvel\b/i) ||
    (some(/^Faction:\s/) && some(/^Battle Size:.*\(\d[\d,]*\s*pts\)/) && lines.some(parseQuorvelUnitLine))
  )
}

const OFFICIAL_HEADING =
  /^(?:CHARACTERS|BATTLELINE|DEDICATED TRANSPORTS|FORTIFICATIONS|(?:ALLIED|ATTACHED) UNITS|OTHER DATASHEETS)\s*$/

/** The tool that wrote a text, if it labels its lists. */
function labelledFormat(text: string): ListFormat | undefined {
  if (isRosterizer(text)) return 'rosterizer'
  if (isBattleScribe(text)) return 'battlescribe'
  const lines = listLines(text)
  if (isOwnText(lines)) return 'quorvel'
  return lines.some((line) => /^\+?\s*faction keyword:/i.test(line)) ? 'nr' : undefined
}

/** The tool that wrote a list, judged by its layout. */
function unlabelledFormat(list: string): ListFormat {
  const lines = listLines(list)
  if (isDiscordPost(lines)) return 'discord'
  const first = lines.find((line) => line.trim()) ?? ''
  const some = (pattern: RegExp) => lines.some((line) => pattern.test(line))
  const bracketed = pricedLine(first) && first.trimEnd().endsWith(']')
  if (some(/created with warorgan/i) || (bracketed && some(/^(?:battle size|detachments?):/i)))
    return 'warorgan'
  // The official app's lists can begin like ListForge's, but have headings such as "CHARACTERS".
  const [title = ''] = linesFromListForgeTitle(lines)
  return listForgeTitle(title) && !some(OFFICIAL_HEADING) ? 'listforge' : 'gw'
}

/** The tool that wrote a text. */
export const detectFormat = (text: string): ListFormat => labelledFormat(text) ?? unlabelledFormat(text)

/** Name of the boxed force in a text. */
export function patrolNameIn(text: string): string | undefined {
  for (const line of listLines(text)) {
    const name = patrolNameFromLine(line.replace(/^\s*\+?\s*battle size\s*:?\s*/i, ''))
    if (name) return name
  }
  return undefined
}

export interface ParsedText {
  format: ListFormat
  army: ParsedArmy
}

/** Each tool marks the beginning of a list differently, so this looks for the marks of all tools. */
function firstOf(text: string): ReturnType<typeof firstListInText> {
  let first: ReturnType<typeof firstListInText> = { list: text }
  if (isRosterizer(text) || isBattleScribe(text)) return first
  for (const find of [firstListAboveOwn, firstListInText, firstListFromNewRecruit, firstListIfOwn]) {
    const { list, next = first.next } = find(first.list)
    first = { list, next }
  }
  return first
}

/**
 * Reads the first army list in a pasted text, whichever supported app wrote it. Unreadable text gives a list without
 * units.
 */
export function parseArmy(pasted: string, lexiconOf?: LexiconFactory): ParsedText {
  const whole = cleanPastedText(pasted)
  const { list: text, next } = firstOf(whole)
  const format = detectFormat(text)
  // A list from the New Recruit app isn't recognised if it has lost its header. So turn its "Char1:" into an ordinary
  // heading.
  const list = format === 'nr' ? text : text.replace(/^char\d+:\s+/gim, 'Characters\n')
  let army: ParsedArmy
  try {
    army = READERS[format](WRITTEN_BY_HAND.includes(format) ? plainLines(list) : list, lexiconOf)
  } catch {
    return { format, army: emptyArmy() }
  }
  if (next) army.leftOver = [...(army.leftOver ?? []), next]
  const patrolName = patrolNameIn(text)
  return { format, army: patrolName ? { ...army, gameType: PATROL_TYPE, patrolName, rawText: text } : army }
}
