import { isKotcSizeName } from '@/w40k/lists/formats/kotc'
import { type AttachReference, attachedGroups, numberedAttachments } from './attachedGroups'
import {
  dispositionIn,
  ENHANCEMENT_LABEL,
  isBulletedDetail,
  isHeading,
  isWarlordMark,
  labelledText,
  listLines,
  nameBeforeAddedPoints,
  numberIn,
  readSizeLimit,
  stripBullet,
  unitFieldsOfHeading,
  unitLine,
  withoutAddedPoints,
} from './listLines'
import { hasOfficialAppAttachments, parseGwArmy } from './officialApp'
import { detachmentNamesIn, emptyArmy, nameKey, type ParsedArmy, type ParsedUnit } from './parsedArmy'
import { addWeaponTokens, modelLineTracker, parsedUnitOf } from './weaponTokens'

/** "Char1: " distinguishes units with the same name. */
const IDENTIFIER = /^([a-z0-9]+):\s+/i
/** Matches a unit without points, up to a colon: "10x Boyz". */
const COUNTED = /^(?:[a-z]+\d+:\s+)?\d+x\s+[^:]+/i
const ATTACHED = /^(led|supported|joined) by\s*:/i
const isHead = (line: string): boolean => /^\s*[+&]/.test(line)

function readHeader(army: ParsedArmy, lines: readonly string[]): void {
  let declared: number | undefined
  let total: number | undefined
  for (const line of lines) {
    const faction = labelledText(line, /^\+?\s*faction keyword:/i)
    if (faction !== undefined) {
      const pieces = faction.split(/\s-\s/).flatMap((piece) => piece.trim() || [])
      army.factionCandidates = [...(army.factionCandidates ?? []), ...pieces]
      army.factionName = pieces.at(-1) ?? army.factionName
    }
    army.detachments.push(...detachmentNamesIn(labelledText(line, /^\+?\s*detachments?:/i) ?? ''))
    const size = labelledText(line, /^\+?\s*battle size:/i)
    if (size !== undefined) {
      declared = readSizeLimit(size) ?? declared
      if (isKotcSizeName(size)) army.gameType = 'kotc'
    }
    army.disposition = dispositionIn(line.replace(/^\+/, '')) ?? army.disposition
    const [, points] = /^\+?\s*total army points:\s*(\d[\d,]*)/i.exec(line) ?? []
    if (points) total = numberIn(points)
    army.name ??= nameBetweenPluses(line)
  }
  army.pointsLimit = declared ?? total
  if (declared !== undefined) army.pointsLimitDeclared = true
}

/** The list's name in "+++ Green Tide (1995 pts) +++". */
function nameBetweenPluses(line: string): string | undefined {
  const text = line.trim()
  if (!text.startsWith('+') || !text.endsWith('+')) return undefined
  const inner = text.replace(/^\++/, '').trimEnd()
  let end = inner.length
  while (inner[end - 1] === '+') end--
  const name = inner.slice(0, end).trim()
  const note = name.endsWith(')') ? name.lastIndexOf('(') : -1
  const bare = note > 0 ? name.slice(0, note).trim() : name
  return /[a-z0-9]/i.test(bare) ? bare : undefined
}

function readBullet(unit: ParsedUnit, body: string, addItems: () => void): void {
  const enhancement = labelledText(body, ENHANCEMENT_LABEL) ?? nameBeforeAddedPoints(body)
  if (enhancement) unit.enhancement = enhancement
  else addItems()
}

type UnitsByIdentifier = ReadonlyMap<string, ParsedUnit>

/** Reads the header's details about single units, since the units' own lines may leave them out. */
function readPicksOfHead(army: ParsedArmy, lines: readonly string[], byIdentifier: UnitsByIdentifier): void {
  const bearer = (text: string, suits: (unit: ParsedUnit) => boolean): ParsedUnit | undefined => {
    const [prefix = '', identifier = ''] = IDENTIFIER.exec(text) ?? []
    const key = nameKey(text.slice(prefix.length).replace(/^\d+x\s+/i, ''))
    const named = byIdentifier.get(identifier.toLowerCase())
    return named ?? army.units.find((unit) => nameKey(unit.name) === key && suits(unit))
  }
  let inEnhancements = false
  for (const line of lines) {
    const warlord = labelledText(line, /^\s*\+\s*warlord:/i)
    if (warlord && !army.units.some((unit) => unit.warlord)) {
      const unit = bearer(warlord, () => true)
      if (unit) unit.warlord = true
    }
    const enhancement = labelledText(
      line,
      inEnhancements ? /^\s*(?:&|\+\s*enhancement:)/i : /^\s*\+\s*enhancement:/i,
    )
    inEnhancements = enhancement !== undefined
    const [, name, on] = /^(.+?)\s*\(on\s+(.+)\)$/i.exec(enhancement ?? '') ?? []
    if (!name || !on || army.units.some((unit) => nameKey(unit.enhancement ?? '').startsWith(nameKey(name))))
      continue
    const unit = bearer(on, (other) => !other.enhancement)
    if (unit) unit.enhancement ??= name
  }
}

/** Reads a text from New Recruit, in any of its layouts. */
export function parseNewRecruit(text: string): ParsedArmy {
  const army = emptyArmy()
  const lines = listLines(text)
  const head = lines.filter((line) => isHead(line) || /^faction keyword:/i.test(line))
  readHeader(army, lines)
  const body = lines.filter((line) => !isHead(line))
  if (hasOfficialAppAttachments(body)) {
    army.units = parseGwArmy(['CHARACTERS', ...body].join('\n')).units
    readPicksOfHead(army, head, new Map())
    return army
  }

  const trackModels = modelLineTracker()
  const byIdentifier = new Map<string, ParsedUnit>()
  const references: (AttachReference & { identifier?: string; text: string })[] = []
  const groups = attachedGroups(army.units)
  const numbered = numberedAttachments(body, army.units, groups)
  let unit: ParsedUnit | undefined
  let section: ReturnType<typeof unitFieldsOfHeading> = {}
  for (const [at, raw] of body.entries()) {
    const line = raw.trim()
    if (!line) continue
    const [label, verb] = ATTACHED.exec(line) ?? []
    if (label) {
      if (!unit) continue
      const kind = verb?.toLowerCase() === 'supported' ? 'support' : 'leader'
      for (const piece of line.slice(label.length).split(/,\s*(?=[a-z0-9]+:\s|\d+x\s)/i)) {
        const [prefix = '', identifier] = IDENTIFIER.exec(piece.trim()) ?? []
        const name = piece
          .trim()
          .slice(prefix.length)
          .replace(/^\d+x\s+/, '')
        references.push({ bodyguard: unit, kind, name, identifier, text: `${label} ${piece.trim()}` })
      }
      continue
    }
    if (unit && numbered.read(unit, stripBullet(line))) continue
    if (isBulletedDetail(line)) {
      const host = unit
      const detail = stripBullet(line)
      if (host)
        readBullet(host, detail, () =>
          trackModels(host, raw, (models) => addWeaponTokens(host, detail, { models })),
        )
      continue
    }
    const enhancement = labelledText(line, ENHANCEMENT_LABEL)
    if (enhancement && unit) {
      unit.enhancement = withoutAddedPoints(enhancement)
      continue
    }
    if (/^\d+\s+with\s/i.test(line)) {
      if (unit) addWeaponTokens(unit, line)
      continue
    }
    const priced = unitLine(line)
    const [counted = ''] = COUNTED.exec(line) ?? []
    // Below a unit with points, a line such as "10x Boyz" lists its models or wargear.
    if (!priced && counted && unit?.points !== undefined) {
      addWeaponTokens(unit, line)
      continue
    }
    const made = priced ?? (counted && { name: counted.trim(), rest: line.slice(counted.length) })
    if (!made) {
      if (isWarlordMark(line)) {
        if (unit) unit.warlord = true
      } else if (isHeading(line)) section = unitFieldsOfHeading(line)
      else {
        const unpriced: ParsedUnit = { name: line, unsure: true, ...section }
        army.units.push(unpriced)
        if (isBulletedDetail(body[at + 1] ?? '')) unit = unpriced
      }
      continue
    }
    const [prefix = '', identifier] = IDENTIFIER.exec(made.name) ?? []
    unit = { ...parsedUnitOf({ ...made, name: made.name.slice(prefix.length) }), ...section }
    army.units.push(unit)
    if (identifier) byIdentifier.set(identifier.toLowerCase(), unit)
  }
  readPicksOfHead(army, head, byIdentifier)

  const missing: string[] = []
  for (const { identifier, text: said, ...reference } of references) {
    const named = byIdentifier.get(identifier?.toLowerCase() ?? '')
    const meant = named && nameKey(named.name) === nameKey(reference.name) ? named : undefined
    if (!groups.attach(reference, meant)) missing.push(said)
  }
  missing.push(...numbered.attach())
  if (missing.length) army.leftOver = missing
  return army
}
