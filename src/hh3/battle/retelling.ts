import { isSame } from '@/basics/fields'
import { remember } from '@/basics/remember'
import { hitIn, lostIn } from './hits'
import { type HH3BattleSession, type HH3LogEntry, type HH3Side, type HH3Step, hh3LogLine } from './records'

/** Lines of the log that tell numbers: where the other phone has changed these, too, they are told anew. */

export const tellsScore = ({ said }: HH3LogEntry): boolean => said?.vars?.vp !== undefined

const withoutNumbers = remember(({ said, text }: HH3LogEntry): string =>
  said ? JSON.stringify(said, (_, value) => (typeof value === 'number' ? 0 : value)) : text,
)

const isLike = (line: HH3LogEntry, other: HH3LogEntry): boolean =>
  withoutNumbers(line) === withoutNumbers(other)

/** Finds a line again, which may tell another score by now. */
export const isOf = (line: HH3LogEntry) => (other: HH3LogEntry) => other.at === line.at && isLike(line, other)

/** The lines that the other log has not. */
export const linesLacking = (log: readonly HH3LogEntry[], other: readonly HH3LogEntry[]): HH3LogEntry[] =>
  log.filter((line) => !other.some(isOf(line)))

/** Whether the other player has undone what a step takes back, and done it anew. */
export const isToldAnew = ({ before, after }: HH3Step, { log }: HH3BattleSession): boolean =>
  linesLacking(before.log ?? [], after.log ?? []).some((line) => {
    const last = log.findLast((other) => isLike(line, other))
    return last !== undefined && last.at !== line.at
  })

/** The line with so much more of the numbers that it tells. */
function withMore(line: HH3LogEntry, more: Readonly<Record<string, number>>): HH3LogEntry {
  const { at, said } = line
  const { vars = {} } = said ?? {}
  const changed = Object.entries(more).filter(([name, by]) => by && vars[name] !== undefined)
  if (!said || !changed.length) return line
  const told = changed.map(([name, by]) => [name, Math.max(0, Number(vars[name]) + by)])
  return hh3LogLine({ ...said, vars: { ...vars, ...Object.fromEntries(told) } }, at)
}

/** The log where both phones have changed the battle: its lines before and after this one's step, and as they are now. */
export function joinedLog(
  [old, next, present]: readonly [HH3LogEntry[], HH3LogEntry[], HH3LogEntry[]],
  step: HH3Step,
  now: HH3BattleSession,
): HH3LogEntry[] {
  const [gone, added] = [linesLacking(old, next), linesLacking(next, old)]
  const hit = hitIn(step)
  /** As the log names it. */
  const vehicle = (gone[0] ?? added[0])?.said?.vars?.unit
  const pointsIn = ({ mission = now.mission }: Partial<HH3BattleSession>, side: HH3Side) => mission.vp[side]
  /** What was told at one state of the battle, as it's told at another one. */
  const retold = (from: Partial<HH3BattleSession>, to: Partial<HH3BattleSession>) => (line: HH3LogEntry) => {
    const { label, points, vp, unit } = line.said?.vars ?? {}
    const more = (side: HH3Side) => pointsIn(to, side) - pointsIn(from, side)
    // A correction tells the points of one side, and both forces may have its name.
    const isOfOne = label === now.linkedRosters?.[0].name && points === vp
    const left = hit && isSame(unit, vehicle) ? lostIn(from, hit.key) - lostIn(to, hit.key) : 0
    return withMore(line, { vp: more(0), vp2: more(1), points: more(isOfOne ? 0 : 1), left })
  }
  const place = gone[0] ? present.findLastIndex(isOf(gone[0])) : present.length
  return [
    ...present.slice(0, place),
    // What follows a line that goes is told without what that had changed.
    ...linesLacking(present.slice(place), gone).map(retold(step.before, step.after)),
    // What comes counts on from where the battle stands now.
    ...added.map(retold(step.before, now)),
  ]
}
