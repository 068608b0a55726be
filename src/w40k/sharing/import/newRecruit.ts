import { isKotcSizeName } from '@/w40k/lists/formats/kotc'
import { type AttachReference, attachedGroups } from './attachedGroups'
import {
  dispositionIn,
  ENHANCEMENT,
  isBulletedDetail,
  isWarlordMark,
  labelledText,
  listLines,
  nameWithAddedPoints,
  numberIn,
  readSizeLimit,
  stripBullet,
  unitLine,
  withoutAddedPoints,
} from './listLines'
import { detachmentNamesIn, emptyArmy, nameKey, type ParsedArmy, type ParsedUnit } from './parsedArmy'
import { addWeaponTokens, modelLineTracker, unitOf } from './weaponTokens'

/** "Char1: " tells units of one name apart. */
const IDENTIFIER = /^([a-z0-9]+):\s+/i
/** "10x Boyz" without its points, up to a colon. */
const COUNTED = /^(?:[a-z]+\d+:\s+)?\d+x\s+[^:]+/i
const ATTACHED = /^(led|supported|joined) by\s*:/i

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
    army.detachments.push(...detachmentNamesIn(labelledText(line, /^\+?\s*detachment:/i) ?? ''))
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

/** "+++ Green Tide (1995 pts) +++" */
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
  const enhancement = labelledText(body, ENHANCEMENT) ?? nameWithAddedPoints(body)
  if (enhancement) unit.enhancement = enhancement
  else addItems()
}

/** New Recruit's text, in any of its layouts. */
export function parseNewRecruit(text: string): ParsedArmy {
  const army = emptyArmy()
  const lines = listLines(text)
  readHeader(army, lines)

  const trackModels = modelLineTracker()
  const byIdentifier = new Map<string, ParsedUnit>()
  const references: (AttachReference & { identifier?: string })[] = []
  let unit: ParsedUnit | undefined
  for (const raw of lines) {
    const line = raw.trim()
    if (!line || /^[+&]/.test(line)) continue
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
        references.push({ bodyguard: unit, kind, name, identifier })
      }
      continue
    }
    if (isBulletedDetail(line)) {
      const host = unit
      const body = stripBullet(line)
      if (host)
        readBullet(host, body, () =>
          trackModels(host, line, (models) => addWeaponTokens(host, body, { models })),
        )
      continue
    }
    const enhancement = labelledText(line, ENHANCEMENT)
    if (enhancement && unit) {
      unit.enhancement = withoutAddedPoints(enhancement)
      continue
    }
    if (/^\d+\s+with\s/i.test(line)) {
      if (unit) addWeaponTokens(unit, line)
      continue
    }
    const [counted = ''] = COUNTED.exec(line) ?? []
    const made = unitLine(line) ?? (counted && { name: counted.trim(), rest: line.slice(counted.length) })
    if (!made) {
      if (unit && isWarlordMark(line)) unit.warlord = true
      continue
    }
    const [prefix = '', identifier] = IDENTIFIER.exec(made.name) ?? []
    unit = unitOf({ ...made, name: made.name.slice(prefix.length).replace(/^\d+x\s+/i, '') })
    army.units.push(unit)
    if (identifier) byIdentifier.set(identifier.toLowerCase(), unit)
  }

  const groups = attachedGroups(army.units)
  for (const { identifier, ...reference } of references) {
    const named = byIdentifier.get(identifier?.toLowerCase() ?? '')
    const meant = named && nameKey(named.name) === nameKey(reference.name) ? named : undefined
    groups.attach(reference, meant)
  }
  return army
}
