import {
  dispositionIn,
  INLINE_ITEMS,
  isBullet,
  isIndented,
  isWarlordMark,
  labelledText,
  listLines,
  type PricedLine,
  pricedLine,
  readSize,
  SIZE_LABEL,
  stripBullet,
} from './listLines'
import { detachmentNamesIn, emptyArmy, type ParsedArmy, type ParsedUnit } from './parsedArmy'
import { addWeaponTokens } from './weaponTokens'

const ALLIANCES = ['imperium', 'chaos', 'xenos', 'aeldari', 'unaligned']
const DETACHMENT = /^\s*detachments?\s*(?:\[[^\]]*\]\s*)?:/i
/** Tools' closing lines and headings. */
const NO_CONTENT = /^\s*(?:$|created with warorgan|#{1,6}\s)/i

const unitLine = (line: string): PricedLine | undefined =>
  pricedLine(line, { rest: INLINE_ITEMS, brackets: true })

function readDetail(unit: ParsedUnit, body: string): void {
  const items = (text: string) => addWeaponTokens(unit, text, { splitAtAnd: true })
  const [note] = /\[\s*\+\s*\d+\s*(?:pts?|points?)\s*\]/i.exec(body) ?? []
  if (isWarlordMark(body)) unit.warlord = true
  else if (note) {
    const pieces = body.replace(note, '').split(/,|\sand\s/i)
    unit.enhancement = pieces.pop()?.trim()
    if (pieces.length) items(pieces.join(','))
  } else {
    const carried = /^\d+\s.*?\swith\s/i.exec(body)
    items(carried ? body.slice(carried[0].length) : body)
  }
}

export function parseWarOrgan(text: string): ParsedArmy {
  const army = emptyArmy()
  const [title, ...lines] = listLines(text).filter((line) => line.trim())
  const priced = title === undefined ? undefined : unitLine(title)
  army.name = priced?.name ?? title?.trim()
  const [alliance = '', faction] = army.name?.split(/\s-\s/) ?? []
  if (faction?.trim() && ALLIANCES.includes(alliance.trim().toLowerCase()))
    army.factionCandidates = [faction.trim()]

  let unit: ParsedUnit | undefined
  for (const line of lines) {
    if (NO_CONTENT.test(line)) continue
    const size = labelledText(line, SIZE_LABEL)
    const detachments = labelledText(line, DETACHMENT)
    const disposition = dispositionIn(line)
    if (size !== undefined) readSize(army, size)
    else if (detachments !== undefined) army.detachments.push(...detachmentNamesIn(detachments))
    else if (disposition) army.disposition = disposition
    else if (isBullet(line) || (isIndented(line) && !unitLine(line))) {
      if (unit) readDetail(unit, stripBullet(line))
    } else {
      const made = unitLine(line)
      if (!made) army.factionName ??= line.trim()
      else {
        unit = { name: made.name, points: made.points }
        army.units.push(unit)
        for (const item of made.rest.slice(1).split(',')) {
          if (isWarlordMark(item)) unit.warlord = true
          else if (item.trim()) addWeaponTokens(unit, item, { splitAtAnd: true })
        }
      }
    }
  }
  army.pointsLimit ??= priced?.points
  return army
}
