import { isKotcSizeName } from '@/w40k/lists/formats/kotc'
import { attachedGroups } from './attachedGroups'
import {
  ENHANCEMENT_LABEL,
  hasStandardBullet,
  isHeading,
  isIndented,
  labelledText,
  listLines,
  numberIn,
  SIZE_LABEL,
  withoutAddedPoints,
} from './listLines'
import { emptyArmy, type ParsedArmy, type ParsedUnit } from './parsedArmy'
import { addWeaponTokens } from './weaponTokens'

interface UnitLine {
  unit: ParsedUnit
  label: string
  tags: string
  glyph: string
}

/** Matches the points in "(95 pts)", or in "— 95 pts" as older lists have it. */
const POINTS = /—\s*(\d[\d,]*)\s*pts\b|\((\d[\d,]*)\s*pts\)/g
const TAGS = /^\s*(?:$|\[[^\]]*\]$|[★·•*–—-]\s*\S)/

function lineOf(before: string, tags: string, points?: number): UnitLine | undefined {
  const [start = '', glyph = '', label = ''] =
    /^\s{0,4}(?:([┌├└↳◆─›])\s*)?(?:(Led by\b|Leads\b|Supports\b|\+)\s*:?\s*)?/.exec(before) ?? []
  const named = before.slice(start.length).trim()
  const [times = '', size] = /×(\d+)$/.exec(named) ?? []
  const name = named.slice(0, named.length - times.length).trim()
  if (!name || !TAGS.test(tags)) return undefined
  // A single model is listed without a number.
  const unit: ParsedUnit = { name, ...(points !== undefined && { points }), size: Number(size ?? 1) }
  if (/\bwarlord\b/i.test(tags)) unit.warlord = true
  if (/\ballied\b/i.test(tags)) unit.allied = true
  return { unit, label, tags, glyph }
}

export function parseQuorvelUnitLine(text: string): UnitLine | undefined {
  const line = text.trimEnd()
  for (const match of line.matchAll(POINTS)) {
    const inParentheses = match[2] !== undefined
    const points = numberIn(match[1] ?? match[2]!)
    const made = lineOf(line.slice(0, match.index), line.slice(match.index + match[0].length), points)
    if (made && !(inParentheses && SIZE_LABEL.test(made.unit.name))) return made
  }
  return undefined
}

const WITHOUT_POINTS = /^([^·]*?)((?:\s·\s(?:warlord|allied|support))*)$/i

/** Reads a line without points that may be a unit. The game data decides later whether it is one. */
function unpricedLineOf(text: string, isDetail: boolean): UnitLine | undefined {
  const [, before = '', tags = ''] = WITHOUT_POINTS.exec(text.trimEnd()) ?? []
  const made = lineOf(before, tags)
  const name = made?.unit.name ?? ''
  const isOther =
    name === name.toUpperCase() || isHeading(name) || name.includes(':') || /^battle ready\b/i.test(name)
  // "Leads: Boyz ×10" lists a unit. "Leads: Boyz" only refers to one that is listed elsewhere.
  if (!made || isOther || (isDetail && !(made.label && /×\d+$/.test(before)))) return undefined
  return { ...made, unit: { ...made.unit, unsure: true } }
}

const isSquad = ({ label, glyph, tags }: UnitLine): boolean =>
  label === 'Leads' || label === 'Supports' || glyph === '↳' || /\bbodyguard\b/i.test(tags)

/** Attaches units on consecutive lines, without a blank line between them, to each other. */
function groupBlock(block: readonly UnitLine[], newGroup: () => number): void {
  if (block.length < 2) return
  const groupId = newGroup()
  const squads = block.some(isSquad)
  for (const line of block) {
    const attached = squads ? !isSquad(line) : line.label === 'Led by'
    line.unit.groupId = groupId
    if (!attached) line.unit.attachKind = 'bodyguard'
    else line.unit.attachKind = /\bsupport\b/i.test(line.tags) ? 'support' : 'leader'
  }
}

/**
 * Drops the units above a squad's leaders. A unit of several models only counts as a leader directly above the squad.
 */
function leadingUnits(block: readonly UnitLine[]): readonly UnitLine[] {
  const squadAt = block.findIndex(isSquad)
  const other = block.findLastIndex(({ unit }, at) => at < squadAt - 1 && unit.size !== 1)
  return block.slice(other + 1)
}

export const HORIZONTAL_LINE = /^(?:[─━]+|[-–—_=]{3,})$/
const DETAIL = /^[│├└┌▪·]/
export const FACTION_LABEL = /^faction:/i
export const BUILT_WITH = /^built with quorvel/i

/**
 * The lines above the first separator, such as "─────": the list's name, which may look like any other line, and the
 * player's name.
 */
function titleLines(lines: readonly string[]): readonly string[] {
  const rule = lines.findIndex((line) => HORIZONTAL_LINE.test(line.trim()))
  const factionAt = lines.findIndex((line, at) => at > rule && FACTION_LABEL.test(line.trim()))
  return rule > 0 && factionAt > 0 ? lines.slice(0, rule) : []
}

const isBlank = (line: string | undefined): boolean => !line?.trim()

/**
 * Undoes the doubled line breaks of mail programs. `isDense`: a mail program has dropped the blank lines between units.
 */
function normalisedLines(text: string): { lines: readonly string[]; isDense: boolean } {
  const lines = listLines(text)
  const start = lines.findIndex((line) => FACTION_LABEL.test(line.trim()))
  const list = lines.slice(Math.max(0, start), lines.findLastIndex((line) => parseQuorvelUnitLine(line)) + 1)
  const isDoubled = list.length > 1 && list.every((line, at) => isBlank(line) || isBlank(list[at + 1]))
  return {
    lines: isDoubled ? lines.join('\n').replace(/\n\n/g, '\n').split('\n') : lines,
    isDense: !list.some(isBlank),
  }
}

/** Reads a list that the app itself has written. */
export function parseQuorvel(text: string): ParsedArmy {
  const { lines, isDense } = normalisedLines(text)
  const title = titleLines(lines)
  const army = emptyArmy()
  // Skip a greeting above the list's name.
  army.name = title.findLast((line, at) => line.trim() && isBlank(title[at - 1]))?.trim()
  const groups = attachedGroups(army.units)
  const leaders: [squad: ParsedUnit, name: string][] = []
  const squads: [leader: ParsedUnit, name: string][] = []
  let unit: ParsedUnit | undefined
  const missing: string[] = []
  /** The first line below the end of the list. */
  let below: string | undefined
  let isOver = false
  let block: UnitLine[] = []
  const closeBlock = () => {
    groupBlock(isDense ? leadingUnits(block) : block, groups.newGroup)
    block = []
  }

  const readDetail = (host: ParsedUnit, body: string): void => {
    const leader = labelledText(body, /^led by:/i)
    const squad = labelledText(body, /^↳?\s*(?:leads|supports):/i)
    const enhancement = labelledText(body, /^(?:enhancements?|upgrade)\s*:/i)
    if (leader) leaders.push([host, leader])
    else if (squad) squads.push([host, squad])
    else if (enhancement) host.enhancement = withoutAddedPoints(enhancement)
    else if (!body.startsWith('↳')) {
      const items = body.split(/(?<=\s)·(?=\s)/).map((item) => item.trim())
      addWeaponTokens(host, items.join(', ').replace(/(\d)×\s*/g, '$1x '))
    }
  }

  const readHeader = (line: string): void => {
    const faction = labelledText(line, FACTION_LABEL)
    const detachments = labelledText(line, /^detachments?\s*:/i)
    const size = labelledText(line, SIZE_LABEL)
    const disposition = labelledText(line, /^disposition:/i)
    if (faction) army.factionName = faction
    else if (detachments) army.detachments.push(...detachments.split(',').map((name) => name.trim()))
    else if (size !== undefined) {
      const [, limit] = /\((\d[\d,]*)\s*pts\)/i.exec(size) ?? []
      if (limit) {
        army.pointsLimit = numberIn(limit)
        army.pointsLimitDeclared = true
      }
      if (isKotcSizeName(size)) army.gameType = 'kotc'
      if (/·\s*open play\b/i.test(size)) army.openPlay = true
    } else if (disposition) army.disposition = disposition
    else if (!army.name && !army.units.length && !/^(?:total|battle ready)\b|·/i.test(line)) army.name = line
  }

  for (const raw of lines.slice(title.length)) {
    const line = raw.trim()
    if (!line) {
      closeBlock()
      continue
    }
    const isEnd = BUILT_WITH.test(line)
    isOver ||= isEnd
    if (isEnd || HORIZONTAL_LINE.test(line)) continue
    if (isOver) below ??= line
    // Stop at a second list, which is another army.
    if (isOver && FACTION_LABEL.test(line)) {
      missing.push(below ?? line)
      break
    }
    const isDetail =
      isIndented(raw) ||
      DETAIL.test(line) ||
      (unit !== undefined &&
        (hasStandardBullet(line) || /^\d+×\s/.test(line) || ENHANCEMENT_LABEL.test(line)))
    const made =
      parseQuorvelUnitLine(raw) ?? (army.factionName && !isOver ? unpricedLineOf(raw, isDetail) : undefined)
    if (made) {
      if (/[┌─]/.test(made.glyph) || block.some((before) => isSquad(before) || before.glyph === '└'))
        closeBlock()
      block.push(made)
      unit = made.unit
      army.units.push(unit)
    } else if (isDetail) {
      if (unit) readDetail(unit, line.replace(/^[│├└┌▪·•◦‣*–—-]/, '').trim())
    } else {
      closeBlock()
      unit = undefined
      readHeader(line)
    }
  }
  closeBlock()

  for (const member of army.units)
    if (member.attachKind && member.attachKind !== 'bodyguard') groups.claim(member)
  for (const [squad, name] of leaders) {
    if (!groups.attach({ bodyguard: squad, kind: 'leader', name })) missing.push(`Led by: ${name}`)
  }
  for (const [leader, name] of squads) {
    if (groups.isClaimed(leader)) continue
    const squad = groups.named(name, (other) => other !== leader)
    if (squad) groups.join(leader, squad, 'leader')
    else missing.push(`Leads: ${name}`)
  }
  return missing.length ? { ...army, leftOver: missing } : army
}
