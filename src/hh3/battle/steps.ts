import { everyField, withFields } from '@/basics/fields'
import { distinctBy } from '@/basics/grouping'
import { ownValue } from '@/basics/ownValue'
import { asRecord, type Fields, isNumber, isRecord } from '@/basics/readers'
import { SECONDARIES } from './missions'
import { readHH3Session } from './readSession'
import {
  type BothSides,
  type HH3BattleSession,
  type HH3LogEntry,
  type HH3MissionState,
  type HH3ReactionLedger,
  type HH3Side,
  hh3LogLine,
} from './records'
import { isScored, stampOf } from './session'

/** What one change has done to a battle, kept so that it can be done anew on top of what the other phone has changed. */
export interface HH3Step {
  /** The player turn in which it was made. */
  at: string
  /** The parts that differ, as they were and as they became. */
  before: Partial<HH3BattleSession>
  after: Partial<HH3BattleSession>
}

type Kept = 'entries' | 'whole' | 'lines' | 'never'

/** What a step keeps of each part: the entries that differ, all of it, the last lines, or nothing as it never changes. */
const KEPT = {
  id: 'never',
  rosterIds: 'never',
  pointsLimit: 'never',
  turn: 'whole',
  ledgers: 'whole',
  conditions: 'entries',
  sorties: 'entries',
  psychicUsed: 'entries',
  mission: 'whole',
  lastScored: 'whole',
  scored: 'entries',
  log: 'lines',
  linkedRosters: 'never',
  linkCode: 'whole',
} as const satisfies Record<keyof HH3BattleSession, Kept>

type Part = keyof typeof KEPT
type PartsKept<How extends Kept> = { [P in Part]: (typeof KEPT)[P] extends How ? P : never }[Part]

const partsKept = <How extends Kept>(how: How) =>
  (Object.keys(KEPT) as Part[]).filter((part) => KEPT[part] === how) as PartsKept<How>[]

const [MAPS, WHOLE, LINES] = [partsKept('entries'), partsKept('whole'), partsKept('lines')]
const SIDES = [0, 1] as const

const isSame = (one: unknown, other: unknown): boolean =>
  one === other || JSON.stringify(one) === JSON.stringify(other)

/** The entries that the other list has not. */
const lacking = <T>(list: readonly T[], other: readonly T[]): T[] =>
  list.filter((entry) => !other.some((each) => isSame(entry, each)))

/** The entries that the other map has not, or not so. */
const differing = (map: Fields = {}, other: Fields = {}): Fields =>
  Object.fromEntries(Object.entries(map).filter(([key, value]) => !isSame(value, other[key])))

export function stepOf(before: HH3BattleSession, after: HH3BattleSession): HH3Step {
  const step = { at: stampOf(before), before: {} as Fields, after: {} as Fields }
  // A battle that was read again has the same parts in new records.
  for (const name of WHOLE) {
    if (isSame(before[name], after[name])) continue
    step.before[name] = before[name]
    step.after[name] = after[name]
  }
  for (const name of MAPS) {
    if (isSame(before[name], after[name])) continue
    step.before[name] = differing(before[name], after[name])
    step.after[name] = differing(after[name], before[name])
  }
  for (const name of LINES) {
    // Lines are only ever added, or taken back, at the end.
    const from = before[name].findIndex((line, at) => !isSame(line, after[name][at]))
    const shared = from < 0 ? before[name].length : from
    step.before[name] = before[name].slice(shared)
    step.after[name] = after[name].slice(shared)
  }
  return step as HH3Step
}

/**
 * Numbers count on, lists gain and lose, records change by their fields; anything else is as it became. What isn't there
 * has nothing in it: a unit without an entry is unharmed.
 */
function redone(before: unknown, after: unknown, now: unknown): unknown {
  if (isSame(before, after)) return now
  if (isSame(before, now)) return after
  const all = [before, after, now]
  const areAll = (is: (value: unknown) => boolean) => all.every((value) => value === undefined || is(value))
  if (all.every(isNumber)) return (now as number) + (after as number) - (before as number)
  if (areAll(Array.isArray)) {
    const [old, next, present] = all.map((list) => (list ?? []) as unknown[]) as [unknown[], ...unknown[][]]
    return [...lacking(present!, lacking(old, next!)), ...lacking(lacking(next!, old), present!)]
  }
  if (!areAll(isRecord)) return after
  const [old, next, present] = all.map((record) => asRecord(record) ?? {}) as [Fields, Fields, Fields]
  const result = { ...present }
  for (const key of new Set([...Object.keys(old), ...Object.keys(next)])) {
    // A vehicle that has lost no hull point doesn't say so.
    const none = key === 'hullPointsLost' ? 0 : undefined
    const [was, became, is] = [old, next, present].map((fields) =>
      Object.hasOwn(fields, key) ? fields[key] : none,
    )
    const value = redone(was, became, is)
    if (value === undefined) delete result[key]
    else result[key] = value
  }
  return result
}

const redoneBoth = <T>(before: BothSides<T>, after: BothSides<T>, now: BothSides<T>): BothSides<T> =>
  SIDES.map((side) => redone(before[side], after[side], now[side])) as BothSides<T>

function redoneMission(
  before: HH3MissionState,
  after: HH3MissionState,
  now: HH3MissionState,
): HH3MissionState {
  const part = <K extends keyof HH3MissionState>(name: K) =>
    redone(before[name], after[name], now[name]) as HH3MissionState[K]
  const valueIn = ({ markers }: HH3MissionState, id: string) =>
    markers.find((one) => one.id === id)?.value ?? 0
  return everyField<HH3MissionState>({
    missionId: now.missionId,
    control: part('control'),
    counterOffensive: part('counterOffensive'),
    suddenDeath: part('suddenDeath'),
    vp: redoneBoth(before.vp, after.vp, now.vp),
    secondaries: redoneBoth(before.secondaries, after.secondaries, now.secondaries),
    // One that was worn down comes back with its points.
    markers: distinctBy([...after.markers, ...now.markers], ({ id }) => id)
      .map(({ id }) => ({ id, value: valueIn(now, id) + valueIn(after, id) - valueIn(before, id) }))
      .filter(({ value }) => value > 0),
  })
}

/** Lines that tell the score count on from what both sides have now. */
function rescored({ before, after }: HH3Step, now: HH3BattleSession): (line: HH3LogEntry) => HH3LogEntry {
  const [old, next] = [before.mission?.vp, after.mission?.vp]
  if (!old || !next || isSame(old, now.mission.vp)) return (line) => line
  const counted = (points: number, side: HH3Side) => Math.max(0, points + now.mission.vp[side] - old[side])
  const scorer = old[0] === next[0] ? 1 : 0
  return (line) => {
    const { vp, vp2, points } = line.said?.vars ?? {}
    if (!line.said || typeof vp !== 'number' || typeof vp2 !== 'number') return line
    const vars = { ...line.said.vars, vp: counted(vp, 0), vp2: counted(vp2, 1) }
    if (typeof points === 'number') Object.assign(vars, { points: counted(points, scorer) })
    return hh3LogLine({ ...line.said, vars }, line.at)
  }
}

/** Lines that tell what a vehicle has left count on from what it has now. */
function recounted({ before, after }: HH3Step, now: HH3BattleSession): (line: HH3LogEntry) => HH3LogEntry {
  const lostIn = ({ conditions = {} }: Partial<HH3BattleSession>, key: string) =>
    ownValue(conditions, key)?.hullPointsLost ?? 0
  const hit = Object.keys({ ...before.conditions, ...after.conditions }).find(
    (key) => lostIn(before, key) !== lostIn(after, key),
  )
  const more = hit === undefined ? 0 : lostIn(now, hit) - lostIn(before, hit)
  return (line) => {
    const { left, max } = line.said?.vars ?? {}
    if (!more || !line.said || typeof left !== 'number' || typeof max !== 'number') return line
    const vars = { ...line.said.vars, left: Math.min(max, Math.max(0, left - more)) }
    return hh3LogLine({ ...line.said, vars }, line.at)
  }
}

/** Finds a line again, which may tell another score by now. */
const isOf = (line: HH3LogEntry) => (other: HH3LogEntry) =>
  other.at === line.at && (other.said?.key ?? other.text) === (line.said?.key ?? line.text)

function relogged(step: HH3Step, now: HH3BattleSession): HH3LogEntry[] {
  const { before, after } = step
  const [old = [], next = []] = [before.log, after.log]
  const [scored, counted] = [rescored(step, now), recounted(step, now)]
  const gone = new Set(lacking(old, next).map((line) => now.log.findLast(isOf(line))))
  return [
    ...now.log.filter((line) => !gone.has(line)),
    ...lacking(next, old).map((line) => counted(scored(line))),
  ]
}

/**
 * A new player turn brings its own points, and those of one that is over are of no use any more: the battle may have gone
 * back and on since.
 */
function redoneLedgers({ at, before, after }: HH3Step, now: HH3BattleSession): HH3BattleSession['ledgers'] {
  const [old, next] = [before.ledgers, after.ledgers]
  if (!old || !next) return now.ledgers
  const passes = after.turn !== undefined && stampOf({ turn: after.turn }) !== at
  const redoneFor = (side: HH3Side): HH3ReactionLedger => {
    const [was, became, is] = [old[side], next[side], now.ledgers[side]]
    if (isSame(was, became)) return is
    const ledger = redone(was, became, is) as HH3ReactionLedger
    const lost = Object.keys(was.unitReacted).filter((unit) => !Object.hasOwn(became.unitReacted, unit))
    const isOfThisTurn = at === stampOf(now) && lost.every((unit) => Object.hasOwn(is.unitReacted, unit))
    return passes || !isOfThisTurn ? { ...(passes ? became : is), onceUsed: ledger.onceUsed } : ledger
  }
  return [redoneFor(0), redoneFor(1)]
}

function redoneTurn({ before, after }: HH3Step, now: HH3BattleSession): HH3BattleSession['turn'] {
  if (!after.turn) return now.turn
  return before.turn?.over === after.turn.over ? after.turn : { ...now.turn, over: after.turn.over }
}

/**
 * What happens only once has happened already, the battle has moved on from another place, or it lacks what is to be taken
 * back.
 */
function isOvertaken({ at, before, after }: HH3Step, now: HH3BattleSession): boolean {
  if (!after.log?.length && before.log?.some((line) => !now.log.some(isOf(line)))) return true
  // It can end wherever it stands, and go on from there.
  const ends = after.turn?.over !== before.turn?.over
  if (after.turn && (ends ? now.turn.over === after.turn.over : !isSame(before.turn, now.turn))) return true
  if (Object.keys(after.scored ?? {}).some((stamp) => isScored(now, stamp))) return true
  const isNewIn = (old: object, next: object, present: object) =>
    Object.keys(next).some((key) => !Object.hasOwn(old, key) && Object.hasOwn(present, key))
  return SIDES.some((side) => {
    const [old, next, present] = [before, after, now].map(({ ledgers }) => ledgers?.[side])
    if (old && next && present) {
      if (isNewIn(old.onceUsed, next.onceUsed, present.onceUsed)) return true
      if (at === stampOf(now) && isNewIn(old.unitReacted, next.unitReacted, present.unitReacted)) return true
    }
    if (!before.mission || !after.mission) return false
    const [was, became, is] = [before.mission, after.mission, now.mission].map(
      ({ secondaries }) => new Set(secondaries[side]),
    )
    return (
      SECONDARIES.some(
        ({ key }) => was!.has(key) !== became!.has(key) && is!.has(key) === became!.has(key),
      ) ||
      (before.mission.counterOffensive === null &&
        after.mission.counterOffensive === side &&
        now.mission.counterOffensive !== null)
    )
  })
}

/** Does a step anew in a battle that has changed meanwhile. */
export function redo(now: HH3BattleSession, step: HH3Step): HH3BattleSession {
  if (isOvertaken(step, now)) return now
  const { before, after } = step
  const next: { [P in PartsKept<'whole' | 'lines'>]: HH3BattleSession[P] } = {
    turn: redoneTurn(step, now),
    ledgers: redoneLedgers(step, now),
    mission:
      before.mission && after.mission
        ? redoneMission(before.mission, after.mission, now.mission)
        : now.mission,
    lastScored: before.lastScored === now.lastScored ? after.lastScored : now.lastScored,
    log: relogged(step, now),
    linkCode: after.linkCode || now.linkCode,
  }
  const maps = MAPS.flatMap((name) =>
    after[name] ? [[name, redone(before[name], after[name], now[name] ?? {})]] : [],
  )
  return readHH3Session(withFields(now, { ...next, ...Object.fromEntries(maps) }), true) ?? now
}

/**
 * The steps but those that were taken back at once: where the other phone has done the same, only its own step would be
 * left to take back.
 */
export function lasting(steps: readonly HH3Step[]): HH3Step[] {
  const kept: HH3Step[] = []
  for (const step of steps) {
    const last = kept.at(-1)
    const isBack = last && isSame(last.before, step.after) && isSame(last.after, step.before)
    if (isBack) kept.pop()
    else kept.push(step)
  }
  return kept
}

const reversed = ({ at, before, after }: HH3Step): HH3Step => ({
  at: after.turn ? stampOf({ turn: after.turn }) : at,
  before: after,
  after: before,
})

/** Whether a step can still be taken back: the battle hasn't moved on from where it led. */
export const canTakeBack = (now: HH3BattleSession, step: HH3Step): boolean =>
  !isOvertaken(reversed(step), now)

/** Takes a step back, and leaves what the other phone has done since. */
export const takeBack = (now: HH3BattleSession, step: HH3Step): HH3BattleSession => redo(now, reversed(step))
