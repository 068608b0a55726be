import { isSameJson } from '@/basics/fields'
import { memoize } from '@/basics/memoize'
import { hullChangeIn, hullPointsLostIn } from './hits'
import {
  type HH3BattleSession,
  type HH3LogEntry,
  type HH3RecordedStep,
  type HH3Side,
  hh3LogLine,
} from './records'

// Merges the battle logs of two phones, and corrects the victory points and hull points in their lines.

export const containsScore = ({ said }: HH3LogEntry): boolean => said?.vars?.vp !== undefined

const withoutNumbers = memoize(({ said, text }: HH3LogEntry): string =>
  said ? JSON.stringify(said, (_, value) => (typeof value === 'number' ? 0 : value)) : text,
)

const isLike = (line: HH3LogEntry, other: HH3LogEntry): boolean =>
  withoutNumbers(line) === withoutNumbers(other)

/** Matches the same line, even if its numbers have been corrected since. */
export const isSameLineAs = (line: HH3LogEntry) => (other: HH3LogEntry) =>
  other.at === line.at && isLike(line, other)

/** The lines that the other log doesn't have. */
export const linesOnlyIn = (log: readonly HH3LogEntry[], other: readonly HH3LogEntry[]): HH3LogEntry[] =>
  log.filter((line) => !other.some(isSameLineAs(line)))

/**
 * Whether the change that this step undoes has been made again since. The log then has the same line with another time.
 */
export const isUndoneChangeRepeated = (
  { before, after }: HH3RecordedStep,
  { log }: HH3BattleSession,
): boolean =>
  linesOnlyIn(before.log ?? [], after.log ?? []).some((line) => {
    const last = log.findLast((other) => isLike(line, other))
    return last !== undefined && last.at !== line.at
  })

/** The line with these amounts added to its numbers. */
function withMore(line: HH3LogEntry, more: Readonly<Record<string, number>>): HH3LogEntry {
  const { at, said } = line
  const { vars = {} } = said ?? {}
  const changed = Object.entries(more).filter(([name, by]) => by && vars[name] !== undefined)
  if (!said || !changed.length) return line
  const told = changed.map(([name, by]) => [name, Math.max(0, Number(vars[name]) + by)])
  return hh3LogLine({ ...said, vars: { ...vars, ...Object.fromEntries(told) } }, at)
}

/** Repeats the change from `old` to `next` in the `present` log, which the other phone has also changed. */
export function mergedLog(
  [old, next, present]: readonly [HH3LogEntry[], HH3LogEntry[], HH3LogEntry[]],
  step: HH3RecordedStep,
  now: HH3BattleSession,
): HH3LogEntry[] {
  const [gone, added] = [linesOnlyIn(old, next), linesOnlyIn(next, old)]
  const hit = hullChangeIn(step)
  /** The vehicle's name in the log. */
  const vehicle = (gone[0] ?? added[0])?.said?.vars?.unit
  const pointsIn = ({ mission = now.mission }: Partial<HH3BattleSession>, side: HH3Side) => mission.vp[side]
  /** Corrects a line's numbers by the difference between two states of the battle. */
  const retold = (from: Partial<HH3BattleSession>, to: Partial<HH3BattleSession>) => (line: HH3LogEntry) => {
    const { label, points, vp, unit } = line.said?.vars ?? {}
    const more = (side: HH3Side) => pointsIn(to, side) - pointsIn(from, side)
    // Find out whose points the line corrects. Both forces may have the same name, so compare the points too.
    const isOfOne = label === now.linkedRosters?.[0].name && points === vp
    const left =
      hit && isSameJson(unit, vehicle) ? hullPointsLostIn(from, hit.key) - hullPointsLostIn(to, hit.key) : 0
    return withMore(line, { vp: more(0), vp2: more(1), points: more(isOfOne ? 0 : 1), left })
  }
  const place = gone[0] ? present.findLastIndex(isSameLineAs(gone[0])) : present.length
  return [
    ...present.slice(0, place),
    // Take the removed line's change out of the scores and hull points in the lines after it.
    ...linesOnlyIn(present.slice(place), gone).map(retold(step.before, step.after)),
    // Correct the scores and hull points in the added lines, since the other phone may have changed them too.
    ...added.map(retold(step.before, now)),
  ]
}
