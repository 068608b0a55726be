import {
  ENHANCEMENT_LABEL,
  indentOf,
  isWarlordMark,
  labelledText,
  nameBeforeAddedPoints,
  numberIn,
  type PricedLine,
  withoutPrice,
} from './listLines'
import { partsJoinedByAnd } from './loadout/keys'
import type { ParsedUnit, WeaponToken } from './parsedArmy'

/** Larger counts are typing errors, and are cut down to this. */
const MAX_COUNT = 999

const numberOf = (digits: string): number => Math.min(MAX_COUNT, Number(digits))

/** Matches models before their wargear: "12x Warrior: Gauss flayer". */
const MODELS = /^\s*(\d+)(?:\s?[x×])?\s+(?=\S)[^,:]+:\s+(?=\S)/i
/** Matches a number that also applies to the items after it: "12 with Gauss flayer". */
const BEARERS = /^\s*(\d+)\s+with\s+/i
const COUNTED = /^(\d+)\s*[x×]?\s+(.*)$/i

const TIMES = /^(.*\S)\s+[x×]\s?(\d+)$/i

/**
 * Turns "Heavy flamer x3" into "3x Heavy flamer", and "Killsaw and kombi-weapon x2" into "2x Killsaw and kombi-weapon".
 */
function countFirst(text: string): string {
  const parts = partsJoinedByAnd(text)
  // Keep a text without a count such as "x3": joining its parts would turn the "&" in a model's name into "and".
  if (!parts.some((part) => TIMES.test(part))) return text
  return parts.slice(0, -1).some((part) => TIMES.test(part) || COUNTED.test(part))
    ? parts.map(countFirst).join(' and ')
    : text.replace(TIMES, '$2x $1')
}

/**
 * Reads one item of wargear. `each`: its number probably applies to each model. `one`: an item without a number may
 * mean one per model, or just one in all.
 */
function tokenOf(
  item: string,
  count: number,
  { line, each, one }: { line: number; each: boolean; one: boolean },
): WeaponToken {
  const bare = withoutPrice(item)
  const priced = bare !== item && { points: numberIn(item.slice(bare.length)) }
  const [, digits, name] = COUNTED.exec(countFirst(bare)) ?? []
  const bearers = count > 1 && { bearers: count, ...(each && ({ each } as const)) }
  if (!digits) return { name: bare, ...(one ? { count: 1, ...bearers } : { count }), line, ...priced }
  const counted = digits === '1' && ({ counted: true } as const)
  return { name: name!.trim(), count: numberOf(digits), ...counted, line, ...bearers, ...priced }
}

/** An item with "and" may be one or several: gives the whole, then its parts. */
const withParts = (item: string): string[] => {
  const parts = partsJoinedByAnd(item)
  return parts.length > 1 ? [parts.join(' and '), ...parts] : parts
}

/** Adds the wargear in a line to a unit, and marks the Warlord. `models`: how many models have the wargear. */
export function addWeaponTokens(
  unit: ParsedUnit,
  text: string,
  { splitAtAnd = false, models = 1 } = {},
): void {
  unit.weapons ??= []
  const line = 1 + unit.weapons.reduce((last, token) => Math.max(last, token.line ?? 0), 0)
  const [named = '', number] = MODELS.exec(text) ?? []
  if (number) unit.models = (unit.models ?? 0) + numberOf(number)
  const items = text.slice(named.length).split(',')
  const each = number ? numberOf(number) : models
  const isMixed = items.some((item) => COUNTED.test(item.trim()))
  // In "4x Warrior: Cannon, 3x Claw", each Warrior may have a Cannon, or only one of them.
  let one = isMixed && number !== undefined
  let count = isMixed && !number ? 1 : each
  let isForEach = one
  let ofModels = number !== undefined
  for (const listed of items) {
    const [bearers = '', carrying] = BEARERS.exec(listed) ?? []
    if (carrying) {
      count = numberOf(carrying)
      isForEach = true
      ofModels = true
      one = false
    }
    const item = listed.slice(bearers.length).trim()
    if (isWarlordMark(item)) unit.warlord = true
    else if (item) {
      for (const part of splitAtAnd ? withParts(item) : [item]) {
        const token = tokenOf(part.trim(), count, { line, each: isForEach, one })
        if (token.name) unit.weapons.push(ofModels ? { ...token, counted: true } : token)
      }
    }
  }
}

/**
 * Matches a name with its number: "10x Boyz", "x10 Boyz", "10-man Boyz", "2 x Trukk", "2 Trukks", "Trukk x2", "Boyz
 * (10)", "Boyz 10". A bare number below 5 at the end stays part of the name: "Trukk 2" may be the second Trukk.
 */
const NUMBERED =
  /^(?:x?(\d+)(?:\s?[x×]|[\s-]man|er)?\s+(?=\S))?(.*?)(?:\s[x×]\s?(\d+)|\s?\((\d+)\)|\s([5-9]|1\d|2[0-2]))?$/i
/** Number words. No unit's own name begins with one. */
const NUMBER_WORDS =
  'one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen twenty'.split(
    ' ',
  )

/**
 * Writes "Ten Boyz" as "10 Boyz", drops the position from "3. Boyz" in a numbered list, and writes "8-bound" as on the
 * card.
 */
const withDigits = (text: string): string =>
  text
    .replace(/\b8[\s-]?bound/i, 'Eightbound')
    .replace(/^\d+[.)]\s+/, '')
    .replace(/^[a-z]+(?=\s+\S)/i, (word) => `${NUMBER_WORDS.indexOf(word.toLowerCase()) + 1 || word}`)

/** Matches 1 to 22. Larger numbers are points. */
const FEW = '([1-9]|1\\d|2[0-2])'
const MODELS_TOLD = '(?:[\\s-](?:models?|man|strong|each))'

/** Other ways to write numbers, each with a replacement that `NUMBERED` understands. */
const IN_OTHER_WAYS = (
  [
    // "+ 10 Boyz" below a leader, "a squad of 10 Boyz"
    ['^(?:\\+\\s+|(?:an?\\s)?(?:unit|squad|mob)\\sof\\s)(?=\\d)', ''],
    // Drops the points before the number: "(85) 10 Boyz", "85: 10 Boyz", "85 10 Boyz"
    ['^(?:[([]\\d{2,4}[)\\]]|\\d{2,4}(?::|(?=\\s\\d)))\\s+', ''],
    // "Boyz 2x10", "Boyz (2x10)", "Boyz - 2 units of 10"
    [
      `(?:\\s[–—-]|[:,])?\\s[([]?(\\d)(?:\\s?[x×*]\\s?|\\s(?:unit|squad|mob)s?\\sof\\s)${FEW}[)\\]]?$`,
      ' ($2) x$1',
    ],
    // "Trukk (x2)", "Trukk 2x", "Trukk *2"
    [`\\s?(?:[([]x\\s?${FEW}[)\\]]|[\\s([]${FEW}\\s?x[)\\]]?|\\*\\s?${FEW})$`, ' x$1$2$3'],
    // All of these become "Boyz (10)": "Boyz - 10", "Boyz: 10", "Boyz, 10 models", "Boyz [10]", "Boyz (10 each)"
    [
      `(?:(?:\\s[–—-]|[:,])\\s${FEW}${MODELS_TOLD}?|\\s${FEW}${MODELS_TOLD}|\\s?[([]${FEW}${MODELS_TOLD}?[)\\]])$`,
      ' ($1$2$3)',
    ],
  ] as const
).map(([pattern, plain]) => [new RegExp(pattern, 'i'), plain] as const)

/** Matches the number of units before their size: "2x5 Intercessors", "2 squads of 5 Intercessors". */
const COPIES = /^(\d)(?:\s?[x×]\s?|\s(?:units?|squads?|mobs?)(?: of)? )(?=\d+(?:-man|er)?\s+\p{L})/iu

export function numberedName(text: string): Pick<ParsedUnit, 'name' | 'size' | 'copies'> {
  const digits = withDigits(text)
  if (!/\d/.test(digits)) return { name: digits }
  const plain = IN_OTHER_WAYS.reduce((now, [pattern, form]) => now.replace(pattern, form), digits)
  const [each = '', copies] = COPIES.exec(plain) ?? []
  const [, before, name = text, times, ...behind] = NUMBERED.exec(plain.slice(each.length)) ?? []
  if (copies) return { name, size: Number(before), copies: Number(copies) }
  const after = times ?? behind.find(Boolean)
  // The name may still end in another number: "Boyz (10) x3".
  const told = !before && after ? numberedName(name) : { name, ...(before && { size: Number(before) }) }
  // In "3x Trukk (1)", only the first number means anything.
  if (!after || (told.size && after === '1')) return told
  if (!told.size) return { name: told.name, size: Number(after) }
  // One number counts units, the other the models of each: "10 Boyz x3", "3x Boyz (10)", "3x Chaos Spawn (2)", "3x
  // Meganobz (3)". In "10x Boyz (10)", both count the models of a single unit.
  const numbers = times ? [Number(after), told.size] : [told.size, Number(after)]
  const [units = 0, size = 0] = numbers[0]! < 4 ? numbers : numbers.sort((a, b) => a - b)
  return { name: told.name, size, ...((times || units !== size || size < 4) && { copies: units }) }
}

/**
 * Reads a line with points as a unit, including the text after the points: ": Warlord, Crown (+25 pts), Bolt pistol".
 */
export function parsedUnitOf(
  { name, points, rest }: PricedLine,
  options?: { splitAtAnd: boolean },
): ParsedUnit {
  const unit: ParsedUnit = { ...numberedName(name), ...(points !== undefined && { points }) }
  // The text after the points may be part of the name: "Captain (95 pts) with Jump Pack".
  if (/^(?:with|w\/)\s/i.test(rest)) return { ...unit, name: `${unit.name} ${rest}` }
  const kept: string[] = []
  const items = rest
    .replace(/^[\s:·•*,–-]+/, '')
    .replace(/^[([]([^()[\]]*)[)\]]$/, '$1')
    .replace(/^warlord\s+[–—-]\s/i, 'Warlord,')
  for (const item of items.split(/,|\s•\s/)) {
    const enhancement =
      nameBeforeAddedPoints(item.replace(ENHANCEMENT_LABEL, '')) ?? labelledText(item, ENHANCEMENT_LABEL)
    if (enhancement) unit.enhancement = enhancement
    else if (item.trim()) kept.push(item)
  }
  if (kept.length) addWeaponTokens(unit, kept.join(','), options)
  return unit
}

/**
 * Recognises bullets such as "4x Intercessor" that name models, with their wargear in the lines below. The returned
 * function reads a unit line by line, and tells its callback `add` how many models have the wargear in the line.
 */
export function modelLineTracker() {
  let last: { unit: ParsedUnit; token: WeaponToken | undefined; indent: number } | undefined
  return (unit: ParsedUnit, line: string, add: (models: number) => void): void => {
    const indent = indentOf(line)
    const under = /^\s*◦/.test(line) || (last?.unit === unit && indent > last.indent)
    const named = under && last?.unit === unit ? last.token : undefined
    if (named) named.model = true
    const before = unit.weapons?.length ?? 0
    add(named?.count ?? 1)
    const added = unit.weapons?.slice(before) ?? []
    if (!under) last = { unit, token: added.length === 1 ? added[0] : undefined, indent }
  }
}
