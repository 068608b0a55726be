import { isSizeLine, listLines, readSizeLimit, SMALLEST_LIST_POINTS, unitLine } from './listLines'

/**
 * A list has at least this many lines with points: title, battle size and a unit. Fewer lines above a title are a
 * greeting, not another list.
 */
const SHORTEST_LIST = 3

const limitIn = (line = ''): number | undefined => (isSizeLine(line) ? readSizeLimit(line) : undefined)

/**
 * Returns the first list in a text, and the title of the next list, if any. A title is followed by a battle size, and
 * has more than half of that size's points: "Green Tide (1995 points)" above "Strike Force (2000 points)".
 */
export function firstListInText(text: string): { list: string; next?: string } {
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
