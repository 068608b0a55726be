import { AND, WITH } from '@/i18n/gearNames'
import type { Datasheet } from '@/w40k/data/records'
import {
  hasToolBullet,
  indentOf,
  isHeading,
  isSizeLine,
  isWarlordMark,
  LONGEST_UNIT,
  type PricedLine,
  stripBullet,
  unitLine,
} from './listLines'
import { numberedName } from './weaponTokens'

/** What the game has under the names of a list. */
export interface Lexicon {
  /** The line that tells the faction. Above it, the list has its name, or all its units. */
  factionAt: number
  /** Whose units these are, where no line tells it. */
  faction?: string
  /** `inPart` also finds names that lack a word: "Gravis Captain". */
  unitNamed: (name: string, inPart: boolean) => Datasheet | undefined
  /** Whether a unit has wargear of a name, and with `others` also models. */
  has: (unit: Datasheet, name: string, others: boolean) => boolean
}

export type LexiconOf = (lines: readonly string[]) => Lexicon | undefined

/** "in the Trukk", "w/ Boyz" */
export const TELLS_WHERE = /^(?:and|for|in|inside|into|on|with)\s|^w\//i
const WITHS = `w|${Object.values(WITH).join('|')}`
/** What players add to a unit's name stands behind one of these. */
const ADDITION = new RegExp(`\\s*[([,:+&"“„«]|\\s+(?:[–—-]|w\\/|(?:${WITHS})(?=\\s))`, 'gi')
/** What stands in brackets is told of one unit. */
const BETWEEN_UNITS = new RegExp(`([,;:]|\\s(?:[+&]|${Object.values(AND).join('|')}))\\s+(?![^()]*\\))`, 'i')
const JOINED = new RegExp(`(\\sw\\/|\\s(?:${WITHS})\\s)\\s*(?![^()]*\\))`, 'i')

/** "Warlord: Warboss" may stand above the list, too. */
const AS_WARLORD = /^warlord\s*[:–—-]\s+/i

/** The name alone, the longest first. */
export const withoutAdditions = (text: string): string[] => [
  text,
  ...[...text.matchAll(ADDITION)].map(({ index }) => text.slice(0, index)).reverse(),
]

/**
 * "Characters: Warboss, Painboy + 20 Boyz": each unit on a line of its own, and further in what another one has with it.
 */
export function unitsApart(text: string, { unitNamed }: Lexicon): string[] {
  if (text.length > LONGEST_UNIT || unitLine(text)) return [text]
  const parts = text.split(BETWEEN_UNITS)
  const [first = '', ...rest] = parts.length > 1 ? parts : text.split(JOINED)
  const isUnit = (piece: string) =>
    readLine(piece, 0, (name) => unitNamed(name, parts.length > 1)).unit !== undefined
  const lines = [first]
  let margin = first.slice(0, first.indexOf(stripBullet(first)))
  for (let at = 0; at < rest.length; at += 2) {
    const [mark = '', piece = ''] = rest.slice(at)
    const isWith = !/[,;:]/.test(mark)
    // "Warboss + attack squig"
    if (isWith && !isUnit(piece) && numberedName(piece).size === undefined) {
      lines.push(`${lines.pop()}${mark} ${piece}`)
      continue
    }
    if (isWith) margin = `  ${margin}`
    lines.push(margin + piece)
  }
  if (lines.length < 2 || (!isHeading(first) && lines.filter(isUnit).length < 2)) return [text]
  const [above = '', ...below] = lines
  return [isUnit(above) ? above : stripBullet(above), ...below]
}

interface Line extends PricedLine {
  at: number
  /** How far in it stands. A bullet counts, too. */
  depth: number
  /** "10x Boyz" */
  counted: boolean
  /** "Warlord: Warboss" */
  asWarlord: boolean
  /** What it names, without numbers. */
  called: string
  unit?: Datasheet
}

function readLine(text: string, at: number, unitNamed: (name: string) => Datasheet | undefined): Line {
  const whole = stripBullet(text)
  const line = whole.replace(AS_WARLORD, '')
  const asWarlord = line !== whole
  const told = unitLine(line) ?? { name: line, rest: '' }
  const { name, size } = numberedName(told.name)
  const mayBeUnit =
    name.length <= LONGEST_UNIT &&
    !isHeading(line) &&
    !isSizeLine(line) &&
    !isWarlordMark(line) &&
    !TELLS_WHERE.test(name)
  const read: Line = {
    ...told,
    ...(asWarlord && { rest: `Warlord, ${told.rest}` }),
    at,
    depth: 2 * indentOf(text) + Number(hasToolBullet(text)),
    counted: size !== undefined,
    asWarlord,
    called: name,
  }
  for (const called of mayBeUnit ? withoutAdditions(name) : []) {
    const unit = unitNamed(called)
    if (unit) return { ...read, called, unit }
  }
  return read
}

/**
 * The lines that name a unit, with or without points: "Warboss", "- 10 Boyz (Warlord)". What stands further in below a
 * unit may be its wargear, or say who joins it.
 */
export function namedUnits(texts: readonly string[], lexicon: Lexicon): ReadonlyMap<number, PricedLine> {
  const start = lexicon.factionAt + 1
  const read = (inPart: boolean) =>
    texts
      .slice(start)
      .map((text, at) => readLine(text, at + start, (name) => lexicon.unitNamed(name, inPart)))
  const strictly = read(false)
  // Beside points, remarks are more likely than shortened names.
  const lines = strictly.some(({ points }) => points) ? strictly : read(true)

  const isListed = ({ unit, at }: Line) =>
    lines.some((line) => line.unit === unit && line.at !== at && (!line.depth || line.points || line.counted))
  /** Whether some of the lines further in below a unit tell what it has. */
  const hasOwnLines = ({ at, depth, unit }: Line) => {
    const below = lines.slice(at + 1 - start)
    const end = below.findIndex((line) => line.depth <= depth)
    return below
      .slice(0, end < 0 ? undefined : end)
      .some(({ called }) => unit && lexicon.has(unit, called, true))
  }

  // "5x Nobz" below "Warboss" does. Else "10x Termagants" below "Termagants" are its models, the bullets being lost.
  let bare: Datasheet | undefined
  const countsUnits = lines.some(({ unit, counted, called }) => {
    if (!counted) bare = unit ?? bare
    return unit && counted && !(bare && lexicon.has(bare, called, true))
  })

  const found = new Map<number, Line>()
  let above: Line | undefined
  for (const line of lines) {
    const isBelow = above !== undefined && line.depth > above.depth
    const isModels = !countsUnits && line.depth === 0 && line.counted && !above?.counted
    const isCopy = !isBelow && above?.unit === line.unit && !isModels
    const isUnit =
      line.unit !== undefined &&
      !(line.asWarlord && lines.some((other) => other !== line && other.unit === line.unit)) &&
      (isCopy || !above?.unit || !lexicon.has(above.unit, line.called, isBelow || isModels)) &&
      (!isBelow || line.points || ((line.counted || !isListed(line)) && !hasOwnLines(above!)))
    if (isUnit) found.set(line.at, line)
    if (isUnit || (line.points && !isBelow)) above = line
  }
  // The faction may stand below them.
  return found.size || start < 2
    ? found
    : namedUnits(texts.slice(0, lexicon.factionAt), { ...lexicon, factionAt: -1 })
}
