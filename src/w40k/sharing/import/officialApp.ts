import { canonDisposition } from '@/w40k/data/missions'
import { isKotcSizeName } from '@/w40k/lists/formats/kotc'
import {
  dispositionIn,
  isSizeLine,
  isWarlordMark,
  labelledText,
  listLines,
  numberIn,
  type PricedLine,
  pricedLine,
} from './listLines'
import { type AttachKind, emptyArmy, type ParsedArmy, type ParsedUnit } from './parsedArmy'
import { addWeaponTokens, modelLineTracker } from './weaponTokens'

const DETAIL = /^\s*[•▪◦·]|^\s/
const ENHANCEMENT = /\benhancements?:/i
const ATTACHED_AS = /attached as:\s*(leader|support|bodyguard)/i
const DETACHMENT_POINTS = /\(\d+\s*detachment points?\)/i

/** Only "points" is used here, so that "(95 pts)" belongs to a name. */
const unitLine = (line: string): PricedLine | undefined =>
  /points?\s*\)$/i.test(line) ? pricedLine(line) : undefined

/** The header, line by line; false for the line that ends it. */
function readHeader(army: ParsedArmy, line: string): boolean {
  const priced = unitLine(line)
  if (priced && army.name === undefined) {
    army.name = priced.name
    army.pointsLimit = priced.points
    return true
  }
  if (DETACHMENT_POINTS.test(line)) {
    const names = line.replace(DETACHMENT_POINTS, '').split(/,|\sand\s/i)
    army.detachments.push(...names.map((name) => name.trim()).filter(Boolean))
    return true
  }
  const disposition = dispositionIn(line)
  const bare = canonDisposition(line)
  if (disposition || (bare && !army.disposition)) {
    army.disposition = disposition ?? bare
    return true
  }
  if (isSizeLine(line)) {
    const [, points] = /\((\d[\d,]*)\s*points?\s*\)/i.exec(line) ?? []
    if (points) army.pointsLimit = numberIn(points)
    if (isKotcSizeName(line)) army.gameType = 'kotc'
    return true
  }
  if (priced || /^attached units?\b/i.test(line)) return false
  army.factionCandidates = [...(army.factionCandidates ?? []), line.trim()]
  army.factionName ??= line.trim()
  return true
}

/** The text of the official army app. */
export function parseGwArmy(text: string): ParsedArmy {
  const army = emptyArmy()
  const trackModels = modelLineTracker()
  let unit: ParsedUnit | undefined
  let inHeader = true
  /** The attached unit whose members follow. */
  let group: { id?: number } | undefined

  const readDetail = (line: string, unit: ParsedUnit): void => {
    const body = line.replace(/^\s*[•▪◦·]?/, '').trim()
    const [, kind] = ATTACHED_AS.exec(body) ?? []
    const enhancement = labelledText(body, ENHANCEMENT)
    if (kind) unit.attachKind = kind.toLowerCase() as AttachKind
    else if (enhancement) unit.enhancement = enhancement
    else if (isWarlordMark(body)) unit.warlord = true
    else trackModels(unit, line, () => addWeaponTokens(unit, body))
  }

  for (const raw of listLines(text)) {
    const line = raw.trimEnd()
    if (!line) continue
    if (DETAIL.test(line)) {
      if (unit) readDetail(line, unit)
      continue
    }
    const priced = unitLine(line)
    if (!priced && unit && /^\d+x\s+\S/.test(line)) {
      addWeaponTokens(unit, line)
      continue
    }
    if (inHeader) {
      inHeader = readHeader(army, line)
      if (inHeader) continue
    }
    if (priced) {
      unit = { name: priced.name, points: priced.points, ...(group?.id && { groupId: group.id }) }
      army.units.push(unit)
      continue
    }
    const [heading, number] = /^attached units?\b(?:\s+(\d+))?/i.exec(line) ?? []
    group = heading === undefined ? undefined : { id: number ? Number(number) : group?.id }
  }
  return army
}
