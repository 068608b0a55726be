import { withFields } from '@/basics/fields'
import { distinctBy } from '@/basics/grouping'
import { ownValue } from '@/basics/ownValue'
import { asRecord, type Fields } from '@/basics/readers'
import {
  type BothSides,
  type HH3BattleSession,
  type HH3Joining,
  type HH3LogEntry,
  type HH3Marker,
  type HH3ReactionLedger,
  type HH3Side,
  type HH3Step,
  type HH3TurnState,
  hh3LogLine,
} from './records'
import { stampOf } from './session'
import { wreckedBy } from './vehicles'

/** Carries out the rules by which the fields of a battle go on: `HH3_JOINING` has them. */

const SIDES = [0, 1] as const

export const isSame = (one: unknown, other: unknown): boolean =>
  one === other || JSON.stringify(one) === JSON.stringify(other)

const isSet = (value: unknown): boolean => value !== undefined && value !== null
const asList = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** The entries that the other list has not. */
const lacking = <T>(list: readonly T[], other: readonly T[]): T[] =>
  list.filter((entry) => !other.some((each) => isSame(entry, each)))

/* ---- Lines of the log ---- */

type Points = BothSides<number>

const pointsMore = (old: Points, next: Points): Points => [next[0] - old[0], next[1] - old[1]]

function scoreIn(line: HH3LogEntry | undefined): Points | undefined {
  const { vp, vp2 } = line?.said?.vars ?? {}
  return typeof vp === 'number' && typeof vp2 === 'number' ? [vp, vp2] : undefined
}

/** A line that tells the score, with so many points more. */
function withPoints(line: HH3LogEntry, more: Points, scorer: HH3Side): HH3LogEntry {
  const score = scoreIn(line)
  if (!line.said || !score || !(more[0] || more[1])) return line
  const [vp, vp2] = SIDES.map((side) => Math.max(0, score[side] + more[side])) as Points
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

const lostIn = ({ conditions = {} }: Partial<HH3BattleSession>, key: string): number =>
  ownValue(conditions, key)?.hullPointsLost ?? 0

/** The vehicle that a step has hit or mended, with what its line tells of it. */
function hitIn({ before, after }: HH3Step) {
  const key = Object.keys({ ...before.conditions, ...after.conditions }).find(
    (each) => lostIn(before, each) !== lostIn(after, each),
  )
  if (key === undefined) return
  const lines = [...(before.log ?? []), ...(after.log ?? [])]
  const { unit, max } = lines.find(({ said }) => typeof said?.vars?.max === 'number')?.said?.vars ?? {}
  return { key, unit, max: Number(max ?? 0), regained: lostIn(before, key) - lostIn(after, key) }
}

/** A wreck has nothing left to lose, and a whole vehicle nothing to get back. */
export function isBeyond(step: HH3Step, now: HH3BattleSession): boolean {
  const { key, max = 0, regained } = hitIn(step) ?? {}
  const lost = key === undefined ? 0 : lostIn(now, key) - regained!
  return max > 0 && (lost < 0 || lost > max)
}

/** A vehicle that both phones have hit is destroyed by what it has lost in all, and no longer once it gets some back. */
export function withWreck(next: HH3BattleSession, step: HH3Step, now: HH3BattleSession): HH3BattleSession {
  const hit = hitIn(step)
  const condition = hit && ownValue(next.conditions, hit.key)
  if (!condition || !hit.max) return next
  const destroyed = ownValue(now.conditions, hit.key)?.destroyed
  const changed = wreckedBy({ ...condition, destroyed }, hit.max, lostIn(now, hit.key))
  return { ...next, conditions: { ...next.conditions, [hit.key]: changed } }
}

const withoutNumbers = ({ said, text }: HH3LogEntry): string =>
  said ? JSON.stringify(said, (_, value) => (typeof value === 'number' ? 0 : value)) : text

/** Finds a line again, which may tell another score by now. */
const isOf = (line: HH3LogEntry) => (other: HH3LogEntry) =>
  other.at === line.at && withoutNumbers(other) === withoutNumbers(line)

/* ---- How fields go on ---- */

/** A step on its way into a battle that has changed meanwhile. */
export interface Redoing {
  step: HH3Step
  /** It is being taken back. */
  isBack: boolean
  now: HH3BattleSession
  /** The step leads into another player turn, which brings its own points. */
  passes: boolean
  /** By side, whether the battle is in the player turn of the step: it may have gone back and on since. */
  isInTurn: BothSides<boolean>
  side?: HH3Side
}

/** A field before and after the step, and as it is now. */
export type Field<T = unknown> = readonly [was: T, became: T, is: T]

type Rule = Extract<HH3Joining, string>

const joinedList = ([was, became, is]: Field): unknown[] => {
  const [old, next, present] = [asList(was), asList(became), asList(is)]
  return [...lacking(present, lacking(old, next)), ...lacking(lacking(next, old), present)]
}

function joinedMarkers([was, became, is]: Field<HH3Marker[]>): HH3Marker[] {
  const valueIn = (markers: HH3Marker[], id: string) => markers.find((one) => one.id === id)?.value ?? 0
  // One that was worn down comes back with its points.
  return distinctBy([...became, ...is], ({ id }) => id)
    .map(({ id }) => ({ id, value: valueIn(is, id) + valueIn(became, id) - valueIn(was, id) }))
    .filter(({ value }) => value > 0)
}

function joinedLog([old, next, present]: Field<HH3LogEntry[]>, { step, now }: Redoing): HH3LogEntry[] {
  const scored = rescored(step, now)
  const hit = hitIn(step)
  const counted = hit ? lostIn(step.before, hit.key) - lostIn(now, hit.key) : 0
  const here = (line: HH3LogEntry) => present.findLast(isOf(line))
  const gone = new Set(old.filter((line) => !next.some(isOf(line))).map(here))
  const from = present.findIndex((line) => gone.has(line))
  /** What is told after a line that goes, is told without what that has changed from then on. */
  const later = new Set(from < 0 ? [] : present.slice(from))
  const more = new Map<HH3LogEntry | undefined, Points>()
  const [vp, vpNext] = [step.before.mission?.vp, step.after.mission?.vp]
  if (vp && vpNext) for (const line of later) more.set(line, pointsMore(vp, vpNext))
  for (const line of next) {
    const [was, became] = [scoreIn(old.find(isOf(line))), scoreIn(line)]
    if (was && became) more.set(here(line), pointsMore(was, became))
  }
  const one = now.linkedRosters?.[0].name
  const retold = (line: HH3LogEntry): HH3LogEntry => {
    if (hit && later.has(line) && isSame(line.said?.vars?.unit, hit.unit)) return withHull(line, hit.regained)
    return withPoints(line, more.get(line) ?? [0, 0], line.said?.vars?.label === one ? 0 : 1)
  }
  return [
    ...present.filter((line) => !gone.has(line)).map(retold),
    ...next.filter((line) => !old.some(isOf(line))).map((line) => withHull(scored(line), counted)),
  ]
}

const JOINED: { readonly [How in Rule]: (field: Field, redoing: Redoing) => unknown } = {
  fixed: ([, , is]) => is,
  // What the other phone has set since isn't this player's to take back.
  latest: ([, became, is], { isBack }) => (isBack ? is : became),
  count: ([was, became, is]) => Number(is ?? 0) + Number(became ?? 0) - Number(was ?? 0),
  entries: joinedList,
  once: (field) => (field.some(Array.isArray) ? joinedList(field) : field[1]),
  turn: (field) => {
    const [was, became, is] = field as Field<HH3TurnState>
    return was.over === became.over ? became : { ...is, over: became.over }
  },
  lastScored: ([was, became, is]) => (was === is ? became : is),
  place: ([, became]) => became,
  markers: (field) => joinedMarkers(field as Field<HH3Marker[]>),
  log: (field, redoing) => joinedLog(field as Field<HH3LogEntry[]>, redoing),
}

/** Where a step is overtaken: it has happened already, or what it changes or takes back isn't there any more. */
const OVERTAKEN: { readonly [How in Rule]?: (field: Field) => boolean } = {
  once([was, became, is]) {
    const [old, next, present] = [asList(was), asList(became), asList(is)]
    const [gained, lost] = [lacking(next, old), lacking(old, next)]
    if (gained.length || lost.length)
      return lacking(gained, present).length < gained.length || lacking(lost, present).length > 0
    return !isSet(was) && isSet(became) && isSet(is)
  },
  turn(field) {
    const [was, became, is] = field as Field<HH3TurnState>
    // It can end wherever it stands, and go on from there.
    return was.over === became.over ? !isSame(was, is) : is.over === became.over
  },
  lastScored: ([, became, is]) => isSet(became) && became === is,
  place: ([was, , is]) => !isSame(was, is),
  log(field) {
    const [old, next, present] = field as Field<HH3LogEntry[]>
    return !next.length && old.some((line) => !present.some(isOf(line)))
  },
}

export type Part = readonly [key: string, how: HH3Joining, field: Field]

/** The parts of a map or record. What isn't there has nothing in it: a unit without an entry is unharmed. */
function partsOf(how: Exclude<HH3Joining, string | { inTurn: HH3Joining }>, field: Field): Part[] {
  const [was, became, is] = field.map((value) => (Array.isArray(value) ? value : asRecord(value)) ?? {}) as [
    Fields,
    Fields,
    Fields,
  ]
  const part = (key: string, rule: HH3Joining): Part => [
    key,
    rule,
    [ownValue(was, key), ownValue(became, key), ownValue(is, key)],
  ]
  if ('bySide' in how) return SIDES.map((side) => part(`${side}`, how.bySide))
  if ('fields' in how) return Object.entries(how.fields).map(([name, rule]) => part(name, rule))
  return Object.keys({ ...was, ...became }).map((key) => part(key, how.byKey))
}

const ofSide = (how: HH3Joining, key: string, redoing: Redoing): Redoing =>
  typeof how === 'object' && 'bySide' in how ? { ...redoing, side: key === '1' ? 1 : 0 } : redoing

export function isOvertaken(how: HH3Joining, field: Field, redoing: Redoing): boolean {
  if (isSame(field[0], field[1])) return false
  if (typeof how === 'string') return OVERTAKEN[how]?.(field) ?? false
  if ('inTurn' in how) return redoing.isInTurn[redoing.side!] && isOvertaken(how.inTurn, field, redoing)
  return partsOf(how, field).some(([key, rule, part]) => isOvertaken(rule, part, ofSide(how, key, redoing)))
}

/** Whether the other phone has made the very same change. What counts on happens twice. */
export function isMade(how: HH3Joining, field: Field): boolean {
  const [was, became, is] = field
  if (isSame(was, became)) return true
  if (typeof how === 'string') return how !== 'count' && isSame(became, is)
  if ('inTurn' in how) return isMade(how.inTurn, field)
  return partsOf(how, field).every(([, rule, part]) => isMade(rule, part))
}

export function joined(how: HH3Joining, field: Field, redoing: Redoing): unknown {
  const [was, became, is] = field
  if (isSame(was, became)) return is
  if (typeof how === 'string') return how !== 'log' && isSame(was, is) ? became : JOINED[how](field, redoing)
  if ('inTurn' in how) {
    if (redoing.passes) return became
    return redoing.isInTurn[redoing.side!] ? joined(how.inTurn, field, redoing) : is
  }
  const parts = partsOf(how, field).map(
    ([key, rule, part]) => [key, joined(rule, part, ofSide(how, key, redoing))] as const,
  )
  if ('bySide' in how) return parts.map(([, value]) => value)
  return withFields({ ...asRecord(is), ...Object.fromEntries(parts) })
}

export function redoingOf(step: HH3Step, now: HH3BattleSession, isBack: boolean): Redoing {
  const { at, before, after } = step
  const isReactedIn = (ledger: HH3ReactionLedger | undefined, unit: string) =>
    ledger !== undefined && Object.hasOwn(ledger.unitReacted, unit)
  const isInTurn = (side: HH3Side) => {
    const units = Object.keys(before.ledgers?.[side].unitReacted ?? {})
    const taken = units.filter((unit) => !isReactedIn(after.ledgers?.[side], unit))
    return at === stampOf(now) && taken.every((unit) => isReactedIn(now.ledgers[side], unit))
  }
  const passes = after.turn !== undefined && stampOf({ turn: after.turn }) !== at
  return { step, isBack, now, passes, isInTurn: [isInTurn(0), isInTurn(1)] }
}
