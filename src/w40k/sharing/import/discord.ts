import { attachedGroups } from './attachedGroups'
import { hasListForgeMark, listForgeTitle } from './listForge'
import {
  applyDeclaredSize,
  hasStandardBullet,
  isSizeLine,
  isTotalLine,
  isWarlordMark,
  labelledText,
  listLines,
  pricedLine,
} from './listLines'
import { detachmentNamesIn, emptyArmy, type ParsedArmy, type ParsedUnit } from './parsedArmy'
import { numberedName } from './weaponTokens'

/** Whether a line numbers one part of a long post: "(1/3)". */
const isPartHeader = (line: string): boolean => /^\s*\(\d+\/\d+\)\s*$/.test(line)

const TITLE = /^\s*\*\*([^*]+(?:\*[^*]+)*)\*\*\s+-\s/

/** Reads a title such as "**Green Tide** - Orks - War Horde (1995 points)", even if it has lost its asterisks. */
function titleIn(line: string): Partial<ParsedArmy> | undefined {
  const [start, name] = TITLE.exec(line) ?? []
  // Without asterisks, read the title like ListForge's. If there is no detachment, add the dash that ListForge writes:
  // "Green Tide - Orks - (1995 points)".
  if (start === undefined)
    return listForgeTitle(line) ?? listForgeTitle(line.replace(/(?=\s*\([^()]*\)\s*$)/, ' -'))
  const text = line.slice(start.length)
  const priced = pricedLine(text)
  const [faction, ...detachments] = (priced?.name ?? text).split(/\s-\s/)
  return {
    name: name?.trim(),
    factionName: faction?.trim(),
    detachments: detachmentNamesIn(detachments.join(' - ')),
    ...(priced && { pointsLimit: priced.points }),
  }
}

/** Index of the title, which is directly followed by the size. The sender of the post may be named above it. */
function titleAt(lines: readonly string[]): number {
  const filled = lines.flatMap((line, at) => (line.trim() && !isPartHeader(line) ? at : []))
  const found = filled.find((at, place) => {
    const next = lines[filled[place + 1] ?? -1] ?? ''
    return (isSizeLine(next) || (!place && TITLE.test(lines[at]!))) && titleIn(lines[at]!)
  })
  return found ?? -1
}

/**
 * Whether a text has the app's layout for Discord: numbered parts, a title with asterisks, or the size below the title
 * and no bullets.
 */
export function isDiscordPost(lines: readonly string[]): boolean {
  const first = lines.find((line) => line.trim()) ?? ''
  if (isPartHeader(first)) return true
  const title = lines[titleAt(lines)]
  return (
    title !== undefined &&
    (TITLE.test(title) || !(lines.some((line) => hasStandardBullet(line)) || hasListForgeMark(lines)))
  )
}

function unitOf(line: string): ParsedUnit {
  const priced = pricedLine(line, /^\s*(?:$|-\s)/)
  const [plainName = '', ...plainItems] = line.split(/\s-\s/)
  const items = priced ? ` ${priced.rest}`.split(/\s-\s/) : plainItems
  const unit: ParsedUnit = {
    // A single model is listed without a number.
    size: 1,
    ...numberedName((priced?.name ?? plainName).trim()),
    ...(priced ? { points: priced.points } : { unsure: true }),
  }
  for (const item of items) {
    const enhancement = labelledText(item, /^\s*(?:enhancement|upgrade)\s*:/i)
    if (enhancement) unit.enhancement = enhancement
    else if (isWarlordMark(item)) unit.warlord = true
  }
  return unit
}

/**
 * Reads the app's own short layout for chats. Attached characters are listed above their squad, whose line begins with
 * "+".
 */
export function parseDiscord(text: string): ParsedArmy {
  // Restore hyphens that a mail program has turned into dashes.
  const lines = listLines(text.includes(' - ') ? text : text.replace(/ [–—] /g, ' - '))
  const start = titleAt(lines)
  const army: ParsedArmy = { ...emptyArmy(), ...(start >= 0 && titleIn(lines[start]!)) }
  const groups = attachedGroups(army.units)
  let pending: ParsedUnit[] = []
  let afterTitle = start >= 0
  for (const raw of lines.slice(start + 1)) {
    // A unit such as "**Patriarch (80 pts)** - Warlord" may still have its asterisks, since it looks like a title.
    // Remove them.
    const line = raw.replaceAll('**', '').trim()
    if (!line || isPartHeader(line) || isTotalLine(line)) continue
    if (afterTitle && isSizeLine(line)) {
      const [size = '', disposition] = line.split(/\s-\s/)
      applyDeclaredSize(army, size)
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
