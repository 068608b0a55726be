import { isSameJson, withFields } from '@/basics/fields'
import type { UnknownRecord } from '@/basics/readers'
import { hullChangeIn, hullPointsLostIn, isHullChangeTooLate, withMergedWreckStatus } from './hits'
import { containsScore } from './mergedLog'
import {
  changedFields,
  isAdditiveMergeRule,
  isStepObsolete,
  type MergePart,
  mergedField,
  stepMergeContextOf,
} from './merging'
import { readHH3Session } from './readSession'
import {
  type HH3BattleSession,
  type HH3LogEntry,
  type HH3MergeRule,
  type HH3RecordedStep,
  MERGE_RULES,
} from './records'
import { playerTurnKeyOf } from './session'

// A step records what a change has done to a battle, so that it can be reapplied or undone after the battle has
// changed.

export const FIELD_MERGE_RULES = (Object.keys(MERGE_RULES) as (keyof HH3BattleSession)[]).map(
  (name): [keyof HH3BattleSession, HH3MergeRule] => [name, MERGE_RULES[name]],
)
const CHANGING_PARTS = FIELD_MERGE_RULES.filter(([, how]) => how !== 'fixed')

/** The entries that the other map doesn't have, or has with another value. */
const differing = (map: UnknownRecord = {}, other: UnknownRecord = {}): UnknownRecord =>
  Object.fromEntries(Object.entries(map).filter(([key, value]) => !isSameJson(value, other[key])))

export function stepBetween(before: HH3BattleSession, after: HH3BattleSession): HH3RecordedStep {
  const step = { at: playerTurnKeyOf(before), before: {} as UnknownRecord, after: {} as UnknownRecord }
  for (const [name, how] of CHANGING_PARTS) {
    const [was, became] = [before[name], after[name]]
    if (how === 'log') {
      // Record all log lines from the first difference on: undoing a change also corrects the numbers in later lines.
      const from = before.log.findIndex((line, at) => !isSameJson(line, after.log[at]))
      const shared = from < 0 ? before.log.length : from
      step.before.log = before.log.slice(shared)
      step.after.log = after.log.slice(shared)
      continue
    }
    // Compare by value: reading a battle again makes new records for unchanged parts.
    if (isSameJson(was, became)) continue
    if (typeof how === 'object' && 'byKey' in how) {
      step.before[name] = differing(was as UnknownRecord, became as UnknownRecord)
      step.after[name] = differing(became as UnknownRecord, was as UnknownRecord)
    } else {
      step.before[name] = was
      step.after[name] = became
    }
  }
  return step as HH3RecordedStep
}

/** Keeps the known object if the line hasn't changed. Comparing the texts is enough, since they contain all values. */
const sameLine = (line: HH3LogEntry, known: HH3LogEntry | undefined): HH3LogEntry =>
  known && known.at === line.at && known.text === line.text && !known.said === !line.said ? known : line

/**
 * A later state of a battle, with unchanged parts kept as the same objects, so that nothing is stored, rendered or
 * computed again for them. Its forces never change.
 */
export function reuseUnchangedParts(known: HH3BattleSession, later: HH3BattleSession): HH3BattleSession {
  const lines = later.log.map((line, at) => sameLine(line, known.log[at]))
  const isSameLog = lines.length === known.log.length && lines.every((line, at) => line === known.log[at])
  const next = {
    ...later,
    linkedRosters: known.linkedRosters ?? later.linkedRosters,
    log: isSameLog ? known.log : lines,
  }
  const isKept = ([name]: (typeof FIELD_MERGE_RULES)[number]) =>
    name === 'log' ? isSameLog : isSameJson(known[name], next[name])
  const same = FIELD_MERGE_RULES.filter(isKept).map(([name]) => [name, known[name]])
  return same.length === FIELD_MERGE_RULES.length
    ? known
    : withFields<HH3BattleSession>({ ...next, ...Object.fromEntries(same) })
}

/** The battle with the step reapplied or undone. Undefined if the step is obsolete. */
function reapplied(
  now: HH3BattleSession,
  step: HH3RecordedStep,
  isBack = false,
): HH3BattleSession | undefined {
  const { before, after } = step
  const redoing = stepMergeContextOf(step, now, isBack)
  const parts = CHANGING_PARTS.filter(([name]) => name in before || name in after).map(
    ([name, how]): MergePart => [name, how, [before[name], after[name], now[name]]],
  )
  if (parts.some(([, how, field]) => isStepObsolete(how, field, redoing))) return
  const changes = changesIn(before, after, now)
  // The other phone has already made exactly the same changes, and logged them.
  const isThere =
    changes.length > 0 &&
    changes.every(([rule, [, became, is]]) => !isAdditiveMergeRule(rule) && isSameJson(became, is))
  // Undoing a hit that the other phone has already repaired changes nothing.
  if ((isThere && !isBack) || isHullChangeTooLate(step, now)) return now
  const changed = parts.map(([name, how, field]) => [name, mergedField(how, field, redoing)] as const)
  const both = withMergedWreckStatus(withFields(now, Object.fromEntries(changed)), step, now)
  const next = readHH3Session(both, true)
  return next && reuseUnchangedParts(now, next)
}

/** The scoring part of a step that has also advanced the turn. */
function scoringIn({ at, before, after }: HH3RecordedStep): HH3RecordedStep | undefined {
  if (!after.turn || !after.scored) return
  const scoring = ({ mission, lastScored, scored, log = [] }: Partial<HH3BattleSession>) =>
    withFields({ mission, lastScored, scored, log: log.filter(containsScore) })
  return { at, before: scoring(before), after: scoring(after) }
}

/** Reapplies a step to a battle that has changed since, unless the step is obsolete. */
export function reapplyStep(now: HH3BattleSession, step: HH3RecordedStep): HH3BattleSession {
  const next = reapplied(now, step)
  if (next) return next
  // The points scored on this phone still count, even if the other one has ended the turn first.
  const scoring = scoringIn(step)
  return (scoring && reapplied(now, scoring)) ?? now
}

/**
 * Leaves out steps that were undone right away, and their undos. Such an undo could revert the other phone's change.
 */
export function withoutUndoneSteps(steps: readonly HH3RecordedStep[]): HH3RecordedStep[] {
  const kept: HH3RecordedStep[] = []
  for (const step of steps) {
    const last = kept.at(-1)
    const isBack = last && isSameJson(last.before, step.after) && isSameJson(last.after, step.before)
    if (isBack) kept.pop()
    else kept.push(step)
  }
  return kept
}

const reversed = ({ at, before, after }: HH3RecordedStep): HH3RecordedStep => ({
  at: after.turn ? playerTurnKeyOf({ turn: after.turn }) : at,
  before: after,
  after: before,
})

/**
 * Undoes a step, but keeps what the other phone has done since. Undefined if the step can't be undone any more, for
 * instance because the other phone has moved on to another sub-phase.
 */
export const undoStep = (now: HH3BattleSession, step: HH3RecordedStep): HH3BattleSession | undefined =>
  reapplied(now, reversed(step), true)

/** Every field that a change affects, except the log, with its values before the change, after it, and now. */
const changesIn = (
  before: Partial<HH3BattleSession>,
  after: Partial<HH3BattleSession>,
  now: Partial<HH3BattleSession>,
) =>
  CHANGING_PARTS.filter(([name]) => name !== 'log').flatMap(([name, how]) =>
    changedFields(how, [before[name], after[name], now[name]]),
  )

/**
 * Whether a change on this phone reverts one from another phone (`heard`: the battle before and after that change).
 * Changes to points or hull points alone never count as a revert.
 */
export function revertsChange(
  before: HH3BattleSession,
  after: HH3BattleSession,
  heard: readonly [HH3BattleSession, HH3BattleSession],
): boolean {
  const changes = [...changesIn(before, after, heard[0]), ...changesIn(after, before, heard[1])]
  return (
    changes.some(([rule]) => !isAdditiveMergeRule(rule)) &&
    changes.every(([, [, became, is]]) => isSameJson(became, is))
  )
}

/** A step of this phone that was reapplied, and the state to which it was applied. */
export interface HH3ReappliedStep {
  step: HH3RecordedStep
  on: HH3BattleSession
}

/**
 * Whether both players have entered the same points or damage, which must then count only once. This is assumed if both
 * phones have arrived at the same total.
 */
function isNotedByBoth(
  step: HH3RecordedStep,
  began: Partial<HH3BattleSession>,
  mine: HH3BattleSession,
  theirs: HH3BattleSession,
): boolean {
  const hit = hullChangeIn(step)
  if (hit)
    return hit.max !== undefined && hullPointsLostIn(mine, hit.key) === hullPointsLostIn(theirs, hit.key)
  const changesOn = (now: Partial<HH3BattleSession>) => changesIn(step.before, step.after, now)
  const [first, there] = [changesOn(began), changesOn(theirs)]
  const isBoth = ([rule, [, , is]]: (typeof there)[number], at: number) =>
    rule === 'count' && is === there[at]![1][2] && is !== first[at]![1][2]
  return there.length > 0 && changesOn(mine).every(isBoth)
}

/**
 * Reapplies this phone's steps, one on top of the other, to the other phone's battle. `mine` is this phone's own
 * battle.
 */
export function reapplySteps(
  session: HH3BattleSession,
  steps: readonly HH3RecordedStep[],
  mine: HH3BattleSession,
) {
  const made: HH3ReappliedStep[] = []
  const began = Object.assign({}, ...steps.map(({ before }) => before).reverse())
  const next = withoutUndoneSteps(steps).reduce((on, step) => {
    made.push({ step, on })
    return isNotedByBoth(step, began, mine, session) ? on : reapplyStep(on, step)
  }, session)
  return { session: next, reapplied: made }
}
