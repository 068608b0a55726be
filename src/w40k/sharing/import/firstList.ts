import { isSizeLine, listLines, readSizeLimit, SMALLEST_LIST_POINTS, unitLine } from './listLines'

/** The fewest lines with points in a list: title, battle size and a unit. A greeting has fewer. */
const SHORTEST_LIST = 3

const limitIn = (line = ''): number | undefined => (isSizeLine(line) ? readSizeLimit(line) : undefined)

/**
 * Returns the first list in a text and, if another list follows, the title of that list. A line is such a title if its
 * points are more than half of the battle size below it.
 */
export function firstList(text: string): { list: string; next?: string } {
  const lines = listLines(text)
  const priced = lines.flatMap((line, at) => (unitLine(line) || limitIn(line) ? { line, at } : []))
  const next = priced.find(({ line }, place) => {
    const [size, unit] = priced.slice(place + 1)
    const limit = limitIn(size?.line)
    const { points = 0 } = unitLine(line) ?? {}
    return place >= SHORTEST_LIST && limit && 2 * points > limit && unit && !limitIn(unit.line)
  })
  return next ? { list: lines.slice(0, next.at).join('\n'), next: next.line.trim() } : { list: text }
}

const isHead = (line: string): boolean => /^\s*[+&]/.test(line)
const FACTION_KEYWORD = /^\s*\+?\s*faction keyword:/i

/** Like `firstList`, for a text from New Recruit, in which each list begins with its own header. */
export function firstNewRecruitList(text: string): { list: string; next?: string } {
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
