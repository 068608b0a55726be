import { isSameJson, withFields } from '@/basics/fields'
import { distinctBy } from '@/basics/grouping'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { asRecord, type UnknownRecord } from '@/basics/readers'
import { isUndoneChangeRepeated, linesOnlyIn, mergedLog } from './mergedLog'
import type {
  BothSides,
  HH3BattleSession,
  HH3LogEntry,
  HH3MergeRule,
  HH3ObjectiveMarker,
  HH3ReactionLedger,
  HH3RecordedStep,
  HH3Side,
  HH3TurnState,
} from './records'
import { playerTurnKeyOf } from './session'

// Merges the fields of a battle that both phones have changed, by the rules in `MERGE_RULES`.

const SIDES = [0, 1] as const

const isSet = (value: unknown): boolean => value !== undefined && value !== null
const asList = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** The entries that the other list doesn't have. */
const entriesOnlyIn = <T>(list: readonly T[], other: readonly T[]): T[] =>
  list.filter((entry) => !other.some((each) => isSameJson(entry, each)))

/** A step that is being reapplied to, or undone in, a battle that has changed since. */
export interface StepMergeContext {
  step: HH3RecordedStep
  /** The step is being undone. */
  isBack: boolean
  now: HH3BattleSession
  /** Whether the step leads to another player turn. */
  passes: boolean
  /** For each side, whether the step can still change its reaction points. They only last for one player turn. */
  isInTurn: BothSides<boolean>
  side?: HH3Side
}

/** A field's value before a recorded step, after it, and now. */
export type Field<T = unknown> = readonly [was: T, became: T, is: T]

type Rule = Extract<HH3MergeRule, string>

const mergedList = ([was, became, is]: Field): unknown[] => {
  const [old, next, present] = [asList(was), asList(became), asList(is)]
  return [
    ...entriesOnlyIn(present, entriesOnlyIn(old, next)),
    ...entriesOnlyIn(entriesOnlyIn(next, old), present),
  ]
}

function mergedMarkers([was, became, is]: Field<HH3ObjectiveMarker[]>): HH3ObjectiveMarker[] {
  const valueIn = (markers: HH3ObjectiveMarker[], id: string) =>
    markers.find((one) => one.id === id)?.value ?? 0
  // Include markers that were removed by scoring: undoing the score brings them back.
  return distinctBy([...became, ...is], ({ id }) => id)
    .map(({ id }) => ({ id, value: valueIn(is, id) + valueIn(became, id) - valueIn(was, id) }))
    .filter(({ value }) => value > 0)
}

const MERGERS: { readonly [How in Rule]: (field: Field, redoing: StepMergeContext) => unknown } = {
  fixed: ([, , is]) => is,
  // An undo doesn't revert what the other phone has set since.
  latest: ([, became, is], { isBack }) => (isBack ? is : became),
  count: ([was, became, is]) => Number(is ?? 0) + Number(became ?? 0) - Number(was ?? 0),
  entries: mergedList,
  hull: (field, redoing) => (field.some(Array.isArray) ? mergedList(field) : MERGERS.count(field, redoing)),
  once: (field) => (field.some(Array.isArray) ? mergedList(field) : field[1]),
  turn: (field) => {
    const [was, became, is] = field as Field<HH3TurnState>
    return was.over === became.over ? became : { ...is, over: became.over }
  },
  lastScored: ([was, became, is]) => (was === is ? became : is),
  place: ([, became]) => became,
  markers: (field) => mergedMarkers(field as Field<HH3ObjectiveMarker[]>),
  log: (field, { step, now }) => mergedLog(field as Field<HH3LogEntry[]>, step, now),
}

/** Whether a step is obsolete: it has already happened, or what it changes or undoes no longer exists. */
const OBSOLETE: { readonly [How in Rule]?: (field: Field, redoing: StepMergeContext) => boolean } = {
  once([was, became, is], { step, now }) {
    const [old, next, present] = [asList(was), asList(became), asList(is)]
    const [gained, lost] = [entriesOnlyIn(next, old), entriesOnlyIn(old, next)]
    if (!gained.length && !lost.length) return !isSet(was) && isSet(became) && isSet(is)
    if (entriesOnlyIn(gained, present).length < gained.length || entriesOnlyIn(lost, present).length > 0)
      return true
    return lost.length > 0 && isUndoneChangeRepeated(step, now)
  },
  turn(field) {
    const [was, became, is] = field as Field<HH3TurnState>
    // Ending or resuming the battle is obsolete if it has already happened. Any other step is obsolete if the turn has
    // changed since.
    return was.over === became.over ? !isSameJson(was, is) : is.over === became.over
  },
  lastScored: ([, became, is]) => isSet(became) && became === is,
  place: ([was, , is]) => !isSameJson(was, is),
  log(field) {
    const [old, next, present] = field as Field<HH3LogEntry[]>
    return linesOnlyIn(linesOnlyIn(old, next), present).length > 0
  },
}

export type MergePart = readonly [key: string, how: HH3MergeRule, field: Field]

/**
 * Splits a field that holds several values, such as one for each unit, into these values, each with its merge rule. A
 * missing field counts as empty: a unit without an entry is unharmed.
 */
function partsOf(how: Exclude<HH3MergeRule, string | { inTurn: HH3MergeRule }>, field: Field): MergePart[] {
  const [was, became, is] = field.map((value) => (Array.isArray(value) ? value : asRecord(value)) ?? {}) as [
    UnknownRecord,
    UnknownRecord,
    UnknownRecord,
  ]
  const part = (key: string, rule: HH3MergeRule): MergePart => [
    key,
    rule,
    [ownPropertyOf(was, key), ownPropertyOf(became, key), ownPropertyOf(is, key)],
  ]
  if ('bySide' in how) return SIDES.map((side) => part(`${side}`, how.bySide))
  if ('fields' in how) return Object.entries(how.fields).map(([name, rule]) => part(name, rule))
  return Object.keys({ ...was, ...became }).map((key) => part(key, how.byKey))
}

const ofSide = (how: HH3MergeRule, key: string, redoing: StepMergeContext): StepMergeContext =>
  typeof how === 'object' && 'bySide' in how ? { ...redoing, side: key === '1' ? 1 : 0 } : redoing

export function isStepObsolete(how: HH3MergeRule, field: Field, redoing: StepMergeContext): boolean {
  if (isSameJson(field[0], field[1])) return false
  if (typeof how === 'string') return OBSOLETE[how]?.(field, redoing) ?? false
  if ('inTurn' in how) return redoing.isInTurn[redoing.side!] && isStepObsolete(how.inTurn, field, redoing)
  return partsOf(how, field).some(([key, rule, part]) =>
    isStepObsolete(rule, part, ofSide(how, key, redoing)),
  )
}

/** Lists the values within a field that a step has changed, each with its merge rule. */
export function changedFields(how: HH3MergeRule, field: Field): (readonly [Rule, Field])[] {
  const [was, became] = field
  // Treat a missing list like an empty one: a unit's first change also adds its empty `statuses`.
  if (isSameJson(was ?? [], became ?? [])) return []
  if (typeof how === 'string') return [[how, field]]
  if ('inTurn' in how) return changedFields(how.inTurn, field)
  return partsOf(how, field).flatMap(([, rule, part]) => changedFields(rule, part))
}

/** Whether changes to a field with this rule add up, so that the same change made on both phones would count twice. */
export const isAdditiveMergeRule = (rule: Rule): boolean => rule === 'count' || rule === 'hull'

export function mergedField(how: HH3MergeRule, field: Field, redoing: StepMergeContext): unknown {
  const [was, became, is] = field
  if (isSameJson(was, became)) return is
  if (typeof how === 'string')
    return how !== 'log' && isSameJson(was, is) ? became : MERGERS[how](field, redoing)
  if ('inTurn' in how) {
    if (redoing.passes) return became
    return redoing.isInTurn[redoing.side!] ? mergedField(how.inTurn, field, redoing) : is
  }
  const parts = partsOf(how, field).map(
    ([key, rule, part]) => [key, mergedField(rule, part, ofSide(how, key, redoing))] as const,
  )
  if ('bySide' in how) return parts.map(([, value]) => value)
  return withFields({ ...asRecord(is), ...Object.fromEntries(parts) })
}

export function stepMergeContextOf(
  step: HH3RecordedStep,
  now: HH3BattleSession,
  isBack: boolean,
): StepMergeContext {
  const { at, before, after } = step
  const isReactedIn = (ledger: HH3ReactionLedger | undefined, unit: string) =>
    ledger !== undefined && Object.hasOwn(ledger.unitReacted, unit)
  const isInTurn = (side: HH3Side) => {
    const units = Object.keys(before.ledgers?.[side].unitReacted ?? {})
    const taken = units.filter((unit) => !isReactedIn(after.ledgers?.[side], unit))
    return at === playerTurnKeyOf(now) && taken.every((unit) => isReactedIn(now.ledgers[side], unit))
  }
  const passes = after.turn !== undefined && playerTurnKeyOf({ turn: after.turn }) !== at
  return { step, isBack, now, passes, isInTurn: [isInTurn(0), isInTurn(1)] }
}
