import { canonDisposition } from '@/w40k/data/missions'
import type { LexiconFactory } from './findUnitLines'
import {
  applyDeclaredSize,
  dispositionIn,
  isBulletedDetail,
  isHeading,
  isIndented,
  isWarlordMark,
  labelledText,
  listLines,
  nameBeforeAddedPoints,
  pricedLine,
  SIZE_LABEL,
  SMALLEST_LIST_POINTS,
  stripBullet,
  unitFieldsOfHeading,
  unitLine,
} from './listLines'
import { parseGwArmy } from './officialApp'
import { detachmentNamesIn, emptyArmy, nameKey, type ParsedArmy, type ParsedUnit } from './parsedArmy'
import { addWeaponTokens, parsedUnitOf } from './weaponTokens'

/**
 * Reads a title such as "Green Tide - Orks - Take and Hold - War Horde (1995 Points)". Names may contain dashes, too,
 * so it returns several possible factions and detachments.
 */
export function listForgeTitle(line: string): Partial<ParsedArmy> | undefined {
  const priced = pricedLine(line)
  // If the line has hyphens, only they separate its parts. Otherwise a mail program may have turned them into dashes.
  const dash = /\s-(?:\s|$)/.test(priced?.name ?? '') ? /\s-(?:\s|$)/ : /\s[–—](?:\s|$)/
  const [name, ...rest] = priced?.name.split(dash).map((piece) => piece.trim()) ?? []
  const disposition = rest.slice(1).find(canonDisposition)
  const pieces = rest.filter((piece) => !piece || piece !== disposition)
  if (!priced || rest.length < 2) return undefined
  const ends = pieces.slice(1).map((_, at) => pieces.slice(at + 1).join(' - '))
  return {
    name,
    factionName: pieces[0],
    ...(pieces.length > 2 && { factionCandidates: pieces.slice(0, -1) }),
    detachments: ends.reverse().flatMap(detachmentNamesIn),
    ...(disposition && { disposition }),
    pointsLimit: priced.points,
  }
}

function readDetail(unit: ParsedUnit, body: string): void {
  const enhancement = labelledText(body, /^e:/i)
  if (enhancement && !unit.enhancement) unit.enhancement = enhancement
  else addWeaponTokens(unit, body.replace(/^b:\s*/i, ''))
}

/**
 * Removes lines such as "Morvenn Vahl + Paragon Warsuits", which give the total price above the two units, and attaches
 * these to each other.
 */
function withoutSums(units: readonly ParsedUnit[]): ParsedUnit[] {
  const kept: ParsedUnit[] = []
  let groups = 0
  let members: ParsedUnit[] = []
  for (const [at, unit] of units.entries()) {
    const names = unit.name.split(/\s\+\s/).map(nameKey)
    const following = units.slice(at + 1, at + 1 + names.length)
    const isSum =
      names.length > 1 &&
      following.length === names.length &&
      following.every(({ name }) => names.includes(nameKey(name)))
    if (isSum) {
      groups++
      members = following
    } else kept.push(members.includes(unit) ? { ...unit, groupId: groups } : unit)
  }
  return kept
}

/** Matches what only ListForge writes: "• E: Litanies of Faith". */
const MARK = /^\s*(?:created with listforge|[•*–-]\s*[EB]:\s)/i
/** Matches such a line without its bullet. Skips the address in a mail's signature: "E: ann@example.com". */
const BARE_MARK = /^\s*[EB]:\s(?!\S+@)/i
/** Skips a title such as "B: Green Tide (1995 points)". */
const isBareMark = (line: string): boolean => BARE_MARK.test(line) && !unitLine(line)

/**
 * Whether ListForge wrote the lines. If a chat has dropped the bullets, a mark only counts below ListForge's "Battle
 * Size:" or with added points, as in "E: Follow Me Ladz (+25 pts)": players write "B: see you at 7" in other lists.
 */
export function hasListForgeMark(lines: readonly string[]): boolean {
  const isSized = lines.some((line) => SIZE_LABEL.test(line))
  const isMark = (line: string) => isBareMark(line) && (isSized || nameBeforeAddedPoints(line) !== undefined)
  return lines.some((line) => MARK.test(line) || isMark(line))
}

/** Drops blank lines, and any greeting above the title. */
export function linesFromListForgeTitle(lines: readonly string[]): string[] {
  const filled = lines.filter((line) => line.trim())
  const sized = filled.findIndex((line, at) => SIZE_LABEL.test(filled[at + 1] ?? '') && listForgeTitle(line))
  // A title has dashes and the points of a whole list: "Green Tide - Orks - War Horde (1995 Points)". A unit's line may
  // have dashes, too, but costs less than a list.
  const isTitle = (line: string) => (listForgeTitle(line)?.pointsLimit ?? 0) >= SMALLEST_LIST_POINTS
  const isMarked = sized < 0 && hasListForgeMark(filled)
  return filled.slice(Math.max(0, isMarked ? filled.findIndex(isTitle) : sized))
}

export function parseListForge(text: string, lexiconOf?: LexiconFactory): ParsedArmy {
  const [title = '', ...lines] = linesFromListForgeTitle(listLines(text))
  // Without ListForge's marks, the lines below the title are a list that the player has typed.
  if (!hasListForgeMark(lines)) {
    const body = parseGwArmy(text, lexiconOf)
    const { pointsLimit, ...head } = listForgeTitle(title) ?? {}
    // If the "title" has less than half of the units' total points, it is really the first unit.
    const total = body.units.reduce((sum, { points = 0 }) => sum + points, 0)
    if (pointsLimit && 2 * pointsLimit < total) return body
    return { ...body, ...head, ...(!body.pointsLimitDeclared && { pointsLimit }) }
  }
  const army: ParsedArmy = { ...emptyArmy(), ...listForgeTitle(title) }
  let unit: ParsedUnit | undefined
  let section: ReturnType<typeof unitFieldsOfHeading> = {}
  for (const line of lines) {
    const size = labelledText(line, SIZE_LABEL)
    const disposition = dispositionIn(line)
    const isDetail = isBulletedDetail(line) || isBareMark(line) || isWarlordMark(line)
    const detail = unit && (isDetail || (isIndented(line) && !unitLine(line)))
    if (size !== undefined) applyDeclaredSize(army, size)
    else if (disposition) army.disposition = disposition
    else if (unit && detail) readDetail(unit, stripBullet(line))
    else if (isHeading(line)) section = unitFieldsOfHeading(line)
    else {
      const priced = unitLine(line)
      unit = { ...(priced ? parsedUnitOf(priced) : { name: line.trim(), unsure: true }), ...section }
      army.units.push(unit)
    }
  }
  return { ...army, units: withoutSums(army.units) }
}
