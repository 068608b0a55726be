import { isSizeLine, listLines, readSizeLimit, SMALLEST_LIST_POINTS, unitLine } from './listLines'
import { BUILT_WITH, FACTION_LABEL, HORIZONTAL_LINE } from './ownText'

/**
 * A list has at least this many lines with points: title, battle size and a unit. Fewer lines above a title are a
 * greeting, not another list.
 */
const SHORTEST_LIST = 3

const limitIn = (line = ''): number | undefined => (isSizeLine(line) ? readSizeLimit(line) : undefined)

const pricedLines = (lines: readonly string[]): { line: string; at: number }[] =>
  lines.flatMap((line, at) => (unitLine(line) || limitIn(line) ? { line, at } : []))

/**
 * Returns the first list in a text, and the title of the next list, if any. A title is followed by a battle size, and
 * has more than half of that size's points: "Green Tide (1995 points)" above "Strike Force (2000 points)".
 */
export function firstListInText(text: string): { list: string; next?: string } {
  const lines = listLines(text)
  const priced = pricedLines(lines)
  const next = priced.find(({ line }, place) => {
    const [size, unit] = priced.slice(place + 1, place + 3)
    const limit = limitIn(size?.line)
    const { points = 0 } = unitLine(line) ?? {}
    return place >= SHORTEST_LIST && limit && 2 * points > limit && unit && !limitIn(unit.line)
  })
  return next ? { list: lines.slice(0, next.at).join('\n'), next: next.line.trim() } : { list: text }
}

const isHead = (line: string): boolean => /^\s*[+&]/.test(line)
const FACTION_KEYWORD = /^\s*\+?\s*faction keyword:/i

/** Like `firstListInText`, for a text from New Recruit, in which each list begins with its own header. */
export function firstListFromNewRecruit(text: string): { list: string; next?: string } {
  const lines = listLines(text)
  const firstHead = lines.findIndex((line) => FACTION_KEYWORD.test(line))
  const firstUnit = lines.findIndex((line, at) => {
    const unit = isHead(line) ? undefined : unitLine(line)
    // Skip a greeting above the header, such as "I'm bringing 2000 points of Orks".
    return unit && (at > firstHead || (unit.points ?? SMALLEST_LIST_POINTS) < SMALLEST_LIST_POINTS)
  })
  const keywordAt = lines.findIndex(
    (line, at) => firstUnit >= 0 && at > firstUnit && FACTION_KEYWORD.test(line),
  )
  if (keywordAt < 0) return { list: text }
  const start = lines.findLastIndex((line, at) => at < keywordAt && !isHead(line)) + 1
  return { list: lines.slice(0, start).join('\n'), next: lines[keywordAt]!.replace(/^[\s+]+/, '').trim() }
}

/**
 * Like `firstListInText`, for a text with a list in the app's own layout. There, the title has no points, but is followed
 * by a horizontal line and the faction. Below that list, any title with the points of a whole list begins the next one.
 */
export function firstListBesideOwn(text: string): { list: string; next?: string } {
  const lines = listLines(text)
  const priced = pricedLines(lines)
  const filled = lines.flatMap((line, at) => (line.trim() ? { line: line.trim(), at } : []))
  const end = filled.findIndex(({ line }) => BUILT_WITH.test(line))
  const next = filled.find(({ line, at }, place) => {
    const [rule, faction] = filled.slice(place + 1, place + 3)
    const isOwnTitle = HORIZONTAL_LINE.test(rule?.line ?? '') && FACTION_LABEL.test(faction?.line ?? '')
    const isBelowOwn = end >= 0 && place > end && (unitLine(line)?.points ?? 0) >= SMALLEST_LIST_POINTS
    if (!isOwnTitle && !isBelowOwn) return false
    const above = priced.filter((other) => other.at < at).length
    return above >= SHORTEST_LIST && priced.length - above >= SHORTEST_LIST
  })
  return next ? { list: lines.slice(0, next.at).join('\n'), next: next.line } : { list: text }
}
