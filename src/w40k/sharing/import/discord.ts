import { attachedGroups } from './attachedGroups'
import { isSizeLine, isWarlordMark, labelledText, listLines, pricedLine, readSize } from './listLines'
import { detachmentNamesIn, emptyArmy, type ParsedArmy, type ParsedUnit } from './parsedArmy'

/** A long post is cut into numbered parts. */
export const isPartHeader = (line: string): boolean => /^\s*\(\d+\/\d+\)\s*$/.test(line)

const TITLE = /^\s*\*\*([^*]+(?:\*[^*]+)*)\*\*\s+-\s/
export const isDiscordTitle = (line: string): boolean => TITLE.test(line)

function readTitle(army: ParsedArmy, line: string): boolean {
  const [start, name] = TITLE.exec(line) ?? []
  if (start === undefined) return false
  const text = line.slice(start.length)
  const priced = pricedLine(text)
  const [faction, ...detachments] = (priced?.name ?? text).split(/\s-\s/)
  army.name = name?.trim()
  army.factionName = faction?.trim()
  army.detachments = detachmentNamesIn(detachments.join(' - '))
  if (priced) army.pointsLimit = priced.points
  return true
}

function unitOf(line: string): ParsedUnit {
  const priced = pricedLine(line, /^\s*(?:$|-\s)/)
  const [plainName = '', ...plainItems] = line.split(/\s-\s/)
  const items = priced ? ` ${priced.rest}`.split(/\s-\s/) : plainItems
  const [counted = '', size] = /^(\d+)x\s+/i.exec(line) ?? []
  const unit: ParsedUnit = { name: (priced?.name ?? plainName).slice(counted.length).trim() }
  if (priced) unit.points = priced.points
  if (size) unit.size = Number(size)
  for (const item of items) {
    const enhancement = labelledText(item, /^\s*(?:enhancement|upgrade)\s*:/i)
    if (enhancement) unit.enhancement = enhancement
    else if (isWarlordMark(item)) unit.warlord = true
  }
  return unit
}

/** The app's own short layout for chats. Attached characters stand above the squad, whose line begins with "+". */
export function parseDiscord(text: string): ParsedArmy {
  const army = emptyArmy()
  const groups = attachedGroups(army.units)
  let pending: ParsedUnit[] = []
  let afterTitle = false
  for (const raw of listLines(text)) {
    const line = raw.trim()
    if (!line || isPartHeader(line)) continue
    if (army.factionName === undefined && readTitle(army, line)) {
      afterTitle = true
      continue
    }
    if (afterTitle && isSizeLine(line)) {
      const [size = '', disposition] = line.split(/\s-\s/)
      readSize(army, size)
      army.disposition = disposition?.trim()
    } else {
      const unit = unitOf(line.replace(/^\+\s+/, ''))
      if (!unit.name) continue
      army.units.push(unit)
      if (!/^\+\s/.test(line)) pending.push(unit)
      else {
        for (const leader of pending) groups.join(leader, unit, 'leader')
        pending = []
      }
    }
    afterTitle = false
  }
  return army
}
