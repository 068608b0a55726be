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

const FACTION_KEYWORD = /^\s*\+?\s*faction keyword:/i

/**
 * Index of the first line at which a list may end. A few units with points are a remark, not a list, unless they follow
 * a battle size or New Recruit's header: "Changes: Boyz 85, Nobz 105".
 */
function endOfShortestList(lines: readonly string[]): number {
  let isBelowHead = false
  let total = 0
  const end = lines.findIndex((line) => {
    const { points = 0 } = unitLine(line) ?? {}
    if (limitIn(line) || FACTION_KEYWORD.test(line)) isBelowHead = true
    else if (isBelowHead || points < SMALLEST_LIST_POINTS) total += points
    return total >= (isBelowHead ? 1 : SMALLEST_LIST_POINTS)
  })
  return end < 0 ? lines.length : end
}

/**
 * Returns the first list in a text, and the title of the next list, if any. A title is followed by a battle size, and
 * has more than half of that size's points: "Green Tide (1995 points)" above "Strike Force (2000 points)".
 */
export function firstListInText(text: string): { list: string; next?: string } {
  const lines = listLines(text)
  const priced = pricedLines(lines)
  const end = endOfShortestList(lines)
  const next = priced.find(({ line, at }, place) => {
    const [size, unit] = priced.slice(place + 1, place + 3)
    const limit = limitIn(size?.line)
    const { points = 0 } = unitLine(line) ?? {}
    const isBelowList = place >= SHORTEST_LIST && at > end
    return isBelowList && limit && 2 * points > limit && unit && !limitIn(unit.line)
  })
  return next ? { list: lines.slice(0, next.at).join('\n'), next: next.line.trim() } : { list: text }
}

const isHead = (line: string): boolean => /^\s*[+&]/.test(line)

/** Like `firstListInText`, for a text from New Recruit, in which each list begins with its own header. */
export function firstListFromNewRecruit(text: string): { list: string; next?: string } {
  const lines = listLines(text)
  const end = endOfShortestList(lines)
  const keywordAt = lines.findIndex((line, at) => at > end && FACTION_KEYWORD.test(line))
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
  const end = endOfShortestList(lines)
  const footer = filled.findIndex(({ line }) => BUILT_WITH.test(line))
  const next = filled.find(({ line, at }, place) => {
    const [rule, faction] = filled.slice(place + 1, place + 3)
    const isOwnTitle = HORIZONTAL_LINE.test(rule?.line ?? '') && FACTION_LABEL.test(faction?.line ?? '')
    const isBelowOwn = footer >= 0 && place > footer && (unitLine(line)?.points ?? 0) >= SMALLEST_LIST_POINTS
    if (at <= end || (!isOwnTitle && !isBelowOwn)) return false
    const above = priced.filter((other) => other.at < at).length
    return above >= SHORTEST_LIST && priced.length - above >= SHORTEST_LIST
  })
  return next ? { list: lines.slice(0, next.at).join('\n'), next: next.line } : { list: text }
}
