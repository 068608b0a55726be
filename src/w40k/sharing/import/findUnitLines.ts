import { lowerKey } from '@/basics/names'
import { WORDS_FOR_AND, WORDS_FOR_WITH } from '@/i18n/gearNames'
import type { Datasheet } from '@/w40k/data/records'
import {
  hasStandardBullet,
  indentOf,
  isHeading,
  isSizeLine,
  isWarlordMark,
  LONGEST_UNIT_TEXT,
  type PricedLine,
  pricedLine,
  SMALLEST_LIST_POINTS,
  stripBullet,
  unitLine,
  withoutNickname,
} from './listLines'
import { numberedName } from './weaponTokens'

/** Looks up names from a list in the game data. */
export interface Lexicon {
  /**
   * Index of the line that names the faction. The units are listed below that line or, if no unit is below it, above
   * it.
   */
  factionAt: number
  /** Name of the units' faction. */
  faction: string
  /**
   * Finds a unit by its name. With `inPart`, an incomplete name is enough: "Gravis Captain" for "Captain in Gravis
   * Armour".
   */
  unitNamed: (name: string, inPart: boolean) => Datasheet | undefined
  /**
   * Whether the unit has wargear, a rule or a model of that name. `others`: accept a model even if a unit has the same
   * name. `size`: the number before the name.
   */
  has: (unit: Datasheet, name: string, others: boolean, size?: number) => boolean
}

export type LexiconFactory = (lines: readonly string[]) => Lexicon | undefined

/** Matches a line that only adds to the unit above it: "in the Trukk", "w/ Boyz". */
export const CONTINUES_UNIT_ABOVE = /^(?:and|for|in|inside|into|on|with)\s|^w\//i
const WITHS = ['w\\/?', ...Object.values(WORDS_FOR_WITH)].join('|')
const JOINTS = [
  ...Object.values(WORDS_FOR_AND),
  'leading|led by|joined by|attached to|carrying|inside|in',
  WITHS,
].join('|')
/**
 * Matches the punctuation or word after which players add something to a unit's name: "Warboss, Warlord", "Boyz with
 * big choppa".
 */
const ADDITION = new RegExp(`\\s*[([,:+&"“„«]|\\s+(?:[–—-]|w\\/|(?:${JOINTS})(?=\\s))`, 'gi')
/**
 * Matches punctuation or a word after which another unit may follow: "Warboss + 10 Boyz". Skips brackets, which
 * describe a single unit.
 */
const BETWEEN_UNITS = new RegExp(
  `([,;:](?!(?<=\\d,)\\d{3}(?!\\d))|\\s(?:[+&|/–—-]|-?>|→|${JOINTS})(?=\\s))\\s*(?![^()]*\\))`,
  'i',
)
/** Matches a dash or comma before a joining word: "Neurotyrant - with 3 Zoanthropes", "10 Boyz, led by a Warboss". */
const DASH_BEFORE_JOINT = new RegExp(`(?:\\s[–—-]|,)(?=\\s(?:${JOINTS})\\s)`, 'gi')
const isPunctuation = (mark: string): boolean => /^(?:[,;:]|\s[|/])$/.test(mark)
/** Matches joining words that may be followed by a unit or by wargear: "with 10 Boyz", "with attack squig". */
const IS_WITH = new RegExp(`^\\s(?:[–—-]|${WITHS})$`, 'i')
const IS_AND = new RegExp(`^\\s(?:&|${Object.values(WORDS_FOR_AND).join('|')})$`, 'i')
/** Lines with more parts aren't split: they are rows of a table. */
const MOST_PARTS = 100
/** Matches points at the beginning of a text, as after the colon in "Warboss: 75 (Warlord)". */
const POINTS = /^\d+(?:\s?(?:pts?|points?))?\s*(?!-?\p{L}|[\s\d])/iu

const PRICE_ALONE = /^\W*(?:\d+[.)]\s+)?\d+(?:\s?(?:pts?|points?))?$/i

/** The name of the unit in a line, without numbers. */
const nameIn = (line: string): string =>
  numberedName(withoutNickname(unitLine(stripBullet(line))?.name ?? stripBullet(line))).name

/** Matches the label in "Warlord: Warboss", a line that may also come before the list. */
const AS_WARLORD = /^warlord\s*[:–—-]\s+/i

/**
 * Possible unit names at the beginning of a text, the longest first: "Captain with Jump Pack, Warlord", "Captain with
 * Jump Pack", "Captain".
 */
export const possibleUnitNames = (text: string): string[] => [
  text,
  ...[...text.matchAll(ADDITION)].map(({ index }) => text.slice(0, index)).reverse(),
]

/**
 * Splits a line wherever another unit may follow. Names such as "Grand Master in Nemesis Dreadknight" stay whole, even
 * if they are shortened.
 */
function partsOf(text: string, { unitNamed }: Lexicon): string[] {
  const parts = text.replace(DASH_BEFORE_JOINT, '').split(BETWEEN_UNITS)
  if (parts.length > MOST_PARTS) return [text]
  for (let at = 0; at + 2 < parts.length; ) {
    const [before = '', mark = '', behind = ''] = parts.slice(at)
    const isName = () =>
      !pricedLine(before, /^/) &&
      possibleUnitNames(behind).some(
        (end) => end && unitNamed(nameIn(`${before}${mark} ${end}`), / in$/i.test(mark)),
      )
    // "100 - Warboss" stays together, but "Orks - Warboss" is an army and its unit.
    const isPrice = /[–—-]$/.test(mark) && PRICE_ALONE.test(before)
    if (isPrice || POINTS.test(behind) || (/\w\/?$/.test(mark) && isName()))
      parts.splice(at, 3, `${before}${mark} ${behind}`)
    else at += 2
  }
  return parts
}

/** Limits that no real list exceeds: letters in a unit's name, and brackets in a line. */
const LONGEST_NAME = 100
const MOST_BRACKETS = 20
/** Text in brackets, with the price that may follow. */
const IN_BRACKETS = /\s*\(([^()]+)\)(\s+\d{2,4}(?:\s?(?:pts?|points?))?(?![^\s,;]))?/gi
const IS_COUNTED = /^(?:1?\d|2[0-2])x?\s/i
const JOINT_FIRST = new RegExp(`^(?:${JOINTS}|\\+)\\s+`, 'i')
/** Matches other units in brackets: "10 Terminators (+ Captain in Terminator Armour)". */
const OTHERS_IN_BRACKETS = new RegExp(`\\s*\\((?:${JOINTS}|\\+)\\s[^()]*\\)`, 'gi')

/** Reads what follows a word such as "with": wargear or another unit, as in "Ahriman with 10 Rubrics". */
function readBeside(read: (inPart: boolean) => Line): Line {
  const strictly = read(false)
  if (strictly.unit || !strictly.size) return strictly
  // Accept shortened names only for squads. Other names may begin like wargear: "Gauss Pylon".
  const shortly = read(true)
  const start = shortly.called.slice(0, 4).toLowerCase()
  const isSquad = shortly.unit?.pricing.some(({ models = 1 }) => models > 1)
  return isSquad && shortly.unit?.name.toLowerCase().startsWith(start) ? shortly : strictly
}

/** The unit's name and size, the same however they are written: "Boyz 10" for "10 Boyz". */
const unitAndSize = ({ unit, size }: Pick<Line, 'unit' | 'size'>): string => `${unit?.name} ${size ?? ''}`

/**
 * Removes the brackets around other units: "Captain (with 5 Terminators)", "Land Raider (5 Terminators + Captain)".
 * Units with a line of their own stay in brackets.
 */
export function withoutUnitBrackets(lines: readonly string[], lexicon: Lexicon): string[] {
  const read = (text: string, inPart = true) => readLine(text, 0, (name) => lexicon.unitNamed(name, inPart))
  let listed: ReadonlySet<string> | undefined
  const isListed = (told: Line): boolean => {
    listed ??= new Set(
      lines.flatMap((text) => {
        const { unit, size } = read(text.replace(OTHERS_IN_BRACKETS, ''))
        return [unitAndSize({ unit }), unitAndSize({ unit, size })]
      }),
    )
    return listed.has(unitAndSize(told))
  }
  const opened =
    (line: string) =>
    (whole: string, inner: string, price = '', at: number) => {
      const [joint = ''] = JOINT_FIRST.exec(inner) ?? []
      const text = inner.slice(joint.length)
      if (!joint && !IS_COUNTED.test(text)) return whole
      const told = readBeside((inPart) => read(text, inPart))
      if (!told.unit) return whole
      const before = line.slice(Math.max(0, at - LONGEST_NAME), at)
      const host = read(before.split(BETWEEN_UNITS).at(-1) ?? '').unit ?? read(before).unit
      const isOther = host ? host !== told.unit && !lexicon.has(host, told.called, true, told.size) : joint
      return isOther && !isListed(told) ? `${price} ${joint || '+ '}${text}` : whole
    }
  return lines.map((line) =>
    line.split('(').length > MOST_BRACKETS ? line : line.replace(IN_BRACKETS, opened(line)),
  )
}

/**
 * Splits a line such as "Characters: Warboss, Painboy + 20 Boyz" into one line for each unit. Units that accompany
 * another one are indented below it.
 */
export function splitIntoUnitLines(text: string, lexicon: Lexicon, tellsFaction = false): string[] {
  const [first = '', ...rest] = partsOf(text, lexicon)
  if (!rest.length) return [text]
  const margin = first.slice(0, first.indexOf(stripBullet(first)))
  const isPriced = unitLine(text) !== undefined
  const priced = rest.find((piece) => unitLine(piece)) ?? ''
  const [before, behind] = [first, priced].map((line) => lexicon.unitNamed(nameIn(line), true))
  const costsThat = (unit?: Datasheet) =>
    unit?.pricing.some(({ points }) => points === unitLine(priced)?.points)
  // Whether the line's points are the price of its first unit, as in "Immortals, gauss 65". In "Intercessors, Redemptor
  // 170", they are the price of the second unit.
  const isOfFirst = !unitLine(first) && costsThat(before) && (before === behind || !costsThat(behind))
  const read = (piece: string, mark = '') => {
    const isGear = mark === ',' && isOfFirst && piece.includes(priced)
    // Whether the piece may be a shortened unit name. In a line with points, "Lash Whip" without points of its own is
    // wargear, not short for "Tyranid Prime with Lash Whip".
    const mayBeShort = !isPriced || (unitLine(piece) !== undefined && !isGear)
    const readWith = (inPart: boolean) =>
      readLine(piece, 0, (name) => lexicon.unitNamed(name, inPart && mayBeShort))
    return IS_WITH.test(mark) ? readBeside(readWith) : readWith(true)
  }
  const lines = [{ line: first, mark: '' }]
  let depth = ''
  let joint = ''
  for (let at = 0; at < rest.length; at += 2) {
    const [mark = '', piece = ''] = rest.slice(at)
    const isBeside = isPunctuation(mark)
    // After "with", an "and" works like another "with": "with bonesword and lash whip". A "+" doesn't: "with force
    // stave + Rubrics".
    if (!IS_AND.test(mark) || !IS_WITH.test(joint)) joint = mark
    // A piece that names no unit and has no number stays in its line, since it may be wargear: "Warboss + attack
    // squig".
    const { unit, size } = read(piece, joint)
    if (!isBeside && !unit && !size) {
      lines.at(-1)!.line += `${mark} ${piece}`
      if (isWarlordMark(piece)) joint = ''
      continue
    }
    // "10 Boyz + 10 Boyz" is two squads, not a squad and its models.
    const isCopy = unit === read(lines.at(-1)!.line).unit
    if (isBeside) depth = ''
    else if (!isCopy) depth = `  ${depth}`
    lines.push({ line: margin + depth + piece, mark: joint })
    joint = ''
  }
  // "Boyz (85 pts): Boss Nob, 9 Boyz" are one unit, "Painboy with 10 Boyz (130 pts)" are two.
  const units = lines.map(({ line, mark }) => read(line, mark)).filter(({ unit }) => unit)
  const host = units[0]?.unit
  // The line may begin with the army: "Orks - War Horde: Warboss 100".
  const [mark = '', last = ''] = rest.slice(-2)
  const isTitle = /[–—-]$/.test(mark) && (unitLine(last)?.points ?? 0) >= SMALLEST_LIST_POINTS
  const isBehindFaction = tellsFaction && !isTitle && /[:–—-]$/.test(mark)
  /** "Battle Sisters, battle sisters" are two squads. */
  const isCopy = ({ called }: Line) => !isPriced && lowerKey(called) === lowerKey(units[0]?.called ?? '')
  const others = units
    .slice(isBehindFaction ? 0 : 1)
    .filter(
      (line) => line.points || isCopy(line) || !(host && lexicon.has(host, line.called, isPriced, line.size)),
    )
  if (lines.length < 2 || (!isHeading(first) && !others.length)) return [text]
  const [above = '', ...below] = lines.map(({ line }) => line)
  return [read(above).unit ? above : stripBullet(above), ...below]
}

interface Line extends PricedLine {
  at: number
  /** Indentation of the line, including its bullet. */
  depth: number
  /** Number of models in the line: 10 in "10x Boyz". */
  size?: number
  /** Whether the line marks the Warlord: "Warlord: Warboss". */
  asWarlord: boolean
  /** The name in the line, without numbers. */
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
    name.length <= LONGEST_UNIT_TEXT &&
    !isHeading(line) &&
    !isSizeLine(line) &&
    !isWarlordMark(line) &&
    !CONTINUES_UNIT_ABOVE.test(name)
  const read: Line = {
    ...told,
    ...(asWarlord && { rest: `Warlord, ${told.rest}` }),
    at,
    depth: 2 * indentOf(text) + Number(hasStandardBullet(text)),
    size,
    asWarlord,
    called: name,
  }
  for (const called of mayBeUnit ? possibleUnitNames(name) : []) {
    const unit = unitNamed(called)
    // The size may follow the name: "Boyz (10): Big choppa".
    const bare = numberedName(called)
    if (unit) return { ...read, size: size ?? bare.size, called: bare.name, unit }
  }
  return read
}

/**
 * Finds the lines that name a unit, with or without points: "Warboss", "- 10 Boyz (Warlord)". Lines that are indented
 * below a unit may be its wargear, or units that join it.
 */
export function findUnitLines(texts: readonly string[], lexicon: Lexicon): ReadonlyMap<number, PricedLine> {
  const start = lexicon.factionAt + 1
  const read = (inPart: boolean) =>
    texts
      .slice(start)
      .map((text, at) => readLine(text, at + start, (name) => lexicon.unitNamed(name, inPart)))
  const strictly = read(false)
  // In a list with points, a line without any is more likely a remark than a shortened name.
  const isPriced = strictly.some(({ points = SMALLEST_LIST_POINTS }) => points < SMALLEST_LIST_POINTS)
  const lines = isPriced ? strictly : read(true)

  const isListed = ({ unit, at }: Line) =>
    lines.some((line) => line.unit === unit && line.at !== at && (!line.depth || line.points || line.size))
  /** Whether any of the lines indented below a unit names its wargear or models. */
  const hasOwnLines = ({ at, depth, unit }: Line) => {
    const below = lines.slice(at + 1 - start)
    const end = below.findIndex((line) => line.depth <= depth)
    return below
      .slice(0, end < 0 ? undefined : end)
      .some(({ called, size }) => unit && lexicon.has(unit, called, true, size))
  }

  // The last unit listed without a number. A number below it may count its models, as in "10x Termagants" below
  // "Termagants", or begin another unit, as in "5x Nobz" below "Warboss".
  let bare: Datasheet | undefined
  const countsUnits = lines.some(({ unit, size, called }) => {
    if (!size) bare = unit ?? bare
    return unit && size && !(bare && lexicon.has(bare, called, true, size))
  })

  const found = new Map<number, Line>()
  let above: Line | undefined
  for (const line of lines) {
    const isBelow = above !== undefined && line.depth > above.depth
    const isModels = !countsUnits && line.depth === 0 && /^\d+x?\s/i.test(line.name) && !above?.size
    const isCopy = (!isBelow || line.points) && above?.unit === line.unit && !isModels
    const isUnit =
      line.unit !== undefined &&
      !(line.asWarlord && lines.some((other) => other !== line && other.unit === line.unit)) &&
      (isCopy || !above?.unit || !lexicon.has(above.unit, line.called, isBelow || isModels, line.size)) &&
      (!isBelow || line.points || ((line.size || !isListed(line)) && !hasOwnLines(above!)))
    if (isUnit) found.set(line.at, line)
    if (isUnit || (line.points && !isBelow)) above = line
  }
  // If there are no units below the line with the faction, look above it.
  return found.size || isPriced || start < 2
    ? found
    : findUnitLines(texts.slice(0, lexicon.factionAt), { ...lexicon, factionAt: -1 })
}
