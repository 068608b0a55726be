import { listForgeTitle } from './listForge'
import { isSizeLine, listLines, readSizeLimit, SMALLEST_LIST_POINTS, unitLine } from './listLines'
import { BUILT_WITH, FACTION_LABEL, HORIZONTAL_LINE } from './ownText'

interface FirstList {
  list: string
  /** The title of the next list, if any. */
  next?: string
}

/**
 * A list has at least this many lines with points: title, battle size and a unit. Fewer lines above a title are a
 * greeting, not another list.
 */
const SHORTEST_LIST = 3
/** Units typed without a title cost at least this much, since the smallest battles are for 500 points. */
const CHEAPEST_LIST = 400

const limitIn = (line: string): number | undefined => (isSizeLine(line) ? readSizeLimit(line) : undefined)

/** The lines with points. `limit` is only set for a battle size. */
const pricedLines = (lines: readonly string[]) =>
  lines.flatMap((line, at) => {
    const [limit, points = 0] = [limitIn(line), unitLine(line)?.points]
    return limit || points ? { at, limit, points } : []
  })

/** Ends a text above the title of the next list, if there is one. */
const cutAt = (text: string, lines: readonly string[], title: number | undefined): FirstList =>
  title === undefined
    ? { list: text }
    : { list: lines.slice(0, title).join('\n'), next: lines[title]!.trim() }

const FACTION_KEYWORD = /^\s*\+?\s*faction keyword:/i

/**
 * Index of the first line at which a list may end. Lines above it are remarks: "Ann: 1000 points", "I took out Boyz 85".
 * `isTyped`: whether units count as a list even without a title, a battle size or New Recruit's header above them.
 */
function endOfShortestList(lines: readonly string[], isTyped = true): number {
  let isBelowHead = false
  let count = 0
  let total = 0
  const end = lines.findIndex((line) => {
    const { points = 0 } = unitLine(line) ?? {}
    if (limitIn(line) || FACTION_KEYWORD.test(line) || listForgeTitle(line)) isBelowHead = true
    // Round numbers are the points of a battle, not of a unit: "My list 2000".
    else if (isBelowHead) return points % SMALLEST_LIST_POINTS > 0
    else if (points && points < SMALLEST_LIST_POINTS) {
      count++
      total += points
    }
    return isTyped && count >= SHORTEST_LIST && total >= CHEAPEST_LIST
  })
  return end < 0 ? lines.length : end
}

/**
 * Returns the first list in a text, and the title of the next list, if any. A title is followed by a battle size, and
 * has more than half of that size's points: "Green Tide (1995 points)" above "Strike Force (2000 points)". A horizontal
 * line between them is part of a list in the app's own layout, which the line above doesn't belong to.
 */
export function firstListInText(text: string): FirstList {
  const lines = listLines(text)
  const priced = pricedLines(lines)
  const end = endOfShortestList(lines)
  const next = priced.find(({ at, points }, place) => {
    const [size, unit] = priced.slice(place + 1, place + 3)
    const isBelowList = place >= SHORTEST_LIST && at > end
    const isTitle = isBelowList && size?.limit && 2 * points > size.limit && unit && !unit.limit
    return isTitle && !lines.slice(at, size.at).some((between) => HORIZONTAL_LINE.test(between.trim()))
  })
  return cutAt(text, lines, next?.at)
}

const isHead = (line: string): boolean => /^\s*[+&]/.test(line)

/** Like `firstListInText`, for a text from New Recruit, in which each list begins with its own header. */
export function firstListFromNewRecruit(text: string): FirstList {
  const lines = listLines(text)
  const end = endOfShortestList(lines)
  const keywordAt = lines.findIndex((line, at) => at > end && FACTION_KEYWORD.test(line))
  if (keywordAt < 0) return { list: text }
  const start = lines.findLastIndex((line, at) => at < keywordAt && !isHead(line)) + 1
  return { list: lines.slice(0, start).join('\n'), next: lines[keywordAt]!.replace(/^[\s+]+/, '').trim() }
}

/**
 * Like `firstListInText`, for a text in which a list in the app's own layout follows. There, the title has no points, but
 * the faction is below it, after a horizontal line.
 */
export function firstListAboveOwn(text: string): FirstList {
  const lines = listLines(text)
  const priced = pricedLines(lines)
  const end = endOfShortestList(lines, false)
  const filled = lines.flatMap((line, at) => (line.trim() ? { line: line.trim(), at } : []))
  const start = filled
    .filter((_, place) => {
      const [rule, faction] = filled.slice(place + 1, place + 3)
      return HORIZONTAL_LINE.test(rule?.line ?? '') && FACTION_LABEL.test(faction?.line ?? '')
    })
    .map(({ at }) => {
      // The player's name may be below the list's, unless a chat has dropped the blank lines between the lists.
      const block = lines.findLastIndex((line, above) => above < at && !line.trim()) + 1
      return priced.some((other) => block <= other.at && other.at < at) ? at : block
    })
    .find((at) => at > end)
  return cutAt(text, lines, start)
}

/**
 * Like `firstListInText`, for a text that begins with a list in the app's own layout. Below its last line, any title with
 * the points of a whole list begins the next one.
 */
export function firstListIfOwn(text: string): FirstList {
  const lines = listLines(text)
  const end = lines.findIndex((line) => BUILT_WITH.test(line.trim()))
  const next = pricedLines(lines).find(
    ({ at, points }, place, { length }) =>
      end >= 0 && at > end && points >= SMALLEST_LIST_POINTS && length - place >= SHORTEST_LIST,
  )
  return cutAt(text, lines, next?.at)
}
