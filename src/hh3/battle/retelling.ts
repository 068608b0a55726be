import { isSame } from '@/basics/fields'
import { remember } from '@/basics/remember'
import { hitIn, lostIn } from './hits'
import {
  type BothSides,
  type HH3BattleSession,
  type HH3LogEntry,
  type HH3Side,
  type HH3Step,
  hh3LogLine,
} from './records'

/** Lines of the log that tell numbers: where the other phone has changed these, too, they are told anew. */

type Points = BothSides<number>

const pointsMore = (old: Points, next: Points): Points => [next[0] - old[0], next[1] - old[1]]

export function scoreIn(line: HH3LogEntry | undefined): Points | undefined {
  const { vp, vp2 } = line?.said?.vars ?? {}
  return typeof vp === 'number' && typeof vp2 === 'number' ? [vp, vp2] : undefined
}

/** A line that tells the score, with so many points more. */
function withPoints(line: HH3LogEntry, more: Points, scorer: HH3Side): HH3LogEntry {
  const score = scoreIn(line)
  if (!line.said || !score || !(more[0] || more[1])) return line
  const [vp, vp2] = ([0, 1] as const).map((side) => Math.max(0, score[side] + more[side])) as Points
  const { points } = line.said.vars ?? {}
  const counted = typeof points === 'number' && { points: Math.max(0, points + more[scorer]) }
  return hh3LogLine({ ...line.said, vars: { ...line.said.vars, vp, vp2, ...counted } }, line.at)
}

/** Lines that tell the score count on from what both sides have now. */
function rescored({ before, after }: HH3Step, now: HH3BattleSession): (line: HH3LogEntry) => HH3LogEntry {
  const [old, next] = [before.mission?.vp, after.mission?.vp]
  if (!old || !next) return (line) => line
  const more = pointsMore(old, now.mission.vp)
  return (line) => withPoints(line, more, old[0] === next[0] ? 1 : 0)
}

/** A line that tells what a vehicle has left, with so many hull points more. */
function withHull(line: HH3LogEntry, more: number): HH3LogEntry {
  const { left, max } = line.said?.vars ?? {}
  if (!more || !line.said || typeof left !== 'number' || typeof max !== 'number') return line
  const vars = { ...line.said.vars, left: Math.min(max, Math.max(0, left + more)) }
  return hh3LogLine({ ...line.said, vars }, line.at)
}

const withoutNumbers = remember(({ said, text }: HH3LogEntry): string =>
  said ? JSON.stringify(said, (_, value) => (typeof value === 'number' ? 0 : value)) : text,
)

const isLike = (line: HH3LogEntry, other: HH3LogEntry): boolean =>
  withoutNumbers(line) === withoutNumbers(other)

/** Finds a line again, which may tell another score by now. */
export const isOf = (line: HH3LogEntry) => (other: HH3LogEntry) => other.at === line.at && isLike(line, other)

/** Whether the other player has undone what a step takes back, and done it anew. */
export const isToldAnew = ({ before }: HH3Step, { log }: HH3BattleSession): boolean =>
  (before.log ?? []).some((line) => {
    const last = log.findLast((other) => isLike(line, other))
    return last !== undefined && last.at !== line.at
  })

/** The log where both phones have changed the battle: its lines before and after this one's step, and as they are now. */
export function joinedLog(
  [old, next, present]: readonly [HH3LogEntry[], HH3LogEntry[], HH3LogEntry[]],
  step: HH3Step,
  now: HH3BattleSession,
): HH3LogEntry[] {
  const scored = rescored(step, now)
  const hit = hitIn(step)
  const added = next.filter((line) => !old.some(isOf(line)))
  const dropped = old.filter((line) => !next.some(isOf(line)))
  const unit = [...dropped, ...added].find(({ said }) => said?.vars?.left !== undefined)?.said?.vars?.unit
  const counted = hit ? lostIn(step.before, hit.key) - lostIn(now, hit.key) : 0
  const here = (line: HH3LogEntry) => present.findLast(isOf(line))
  const gone = new Set(dropped.map(here))
  const from = present.findIndex((line) => gone.has(line))
  // A correction that the other phone has made since has taken its place.
  const place = from < 0 ? present.findLastIndex((line) => dropped.some((each) => isLike(each, line))) : from
  /** What is told after a line that goes, is told without what that has changed from then on. */
  const later = new Set(place < 0 ? [] : present.slice(place))
  const more = new Map<HH3LogEntry | undefined, Points>()
  const [vp, vpNext] = [step.before.mission?.vp, step.after.mission?.vp]
  if (vp && vpNext) for (const line of later) more.set(line, pointsMore(vp, vpNext))
  for (const line of next) {
    const [was, became] = [scoreIn(old.find(isOf(line))), scoreIn(line)]
    if (was && became) more.set(here(line), pointsMore(was, became))
  }
  const one = now.linkedRosters?.[0].name
  const retold = (line: HH3LogEntry): HH3LogEntry => {
    if (hit && later.has(line) && isSame(line.said?.vars?.unit, unit)) return withHull(line, hit.regained)
    return withPoints(line, more.get(line) ?? [0, 0], line.said?.vars?.label === one ? 0 : 1)
  }
  const kept = present.filter((line) => !gone.has(line)).map(retold)
  const replaced = present[from]
  const [then, told] = [replaced && scoreIn(old.find(isOf(replaced))), scoreIn(replaced)]
  if (!then || !told) return [...kept, ...added.map((line) => withHull(scored(line), counted))]
  // Another line for the same correction stands where that was told.
  const scorer = vp && vpNext && vp[0] === vpNext[0] ? 1 : 0
  const instead = added.map((line) => withPoints(line, pointsMore(then, told), scorer))
  return [...kept.slice(0, from), ...instead, ...kept.slice(from)]
}
