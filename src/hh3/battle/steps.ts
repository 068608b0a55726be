import { asRecord, type Fields, isNumber } from '@/basics/readers'
import { readHH3Session } from './readSession'
import type { BothSides, HH3BattleSession, HH3LogEntry, HH3MissionState } from './records'
import { isScored, stampOf } from './session'

/** What one change has done to a battle, kept so that it can be done anew on top of what the other phone has changed. */
export interface HH3Step {
  /** The player turn in which it was made. */
  at: string
  /** The parts that differ, as they were and as they became. */
  before: Partial<HH3BattleSession>
  after: Partial<HH3BattleSession>
}

const MAPS = ['conditions', 'sorties', 'psychicUsed', 'scored'] as const
const WHOLE = ['turn', 'ledgers', 'mission', 'lastScored', 'linkCode'] as const
const SIDES = [0, 1] as const

const isSame = (one: unknown, other: unknown): boolean =>
  one === other || JSON.stringify(one) === JSON.stringify(other)

/** The entries that the other map has not, or not so. */
const differing = (map: Fields = {}, other: Fields = {}): Fields =>
  Object.fromEntries(Object.entries(map).filter(([key, value]) => !isSame(value, other[key])))

export function stepOf(before: HH3BattleSession, after: HH3BattleSession): HH3Step {
  const step = { at: stampOf(before), before: {} as Fields, after: {} as Fields }
  for (const name of WHOLE) {
    if (before[name] === after[name]) continue
    step.before[name] = before[name]
    step.after[name] = after[name]
  }
  for (const name of MAPS) {
    if (before[name] === after[name]) continue
    step.before[name] = differing(before[name], after[name])
    step.after[name] = differing(after[name], before[name])
  }
  // Lines are only ever added, or taken back, at the end.
  const from = before.log.findIndex((line, at) => !isSame(line, after.log[at]))
  const shared = from < 0 ? before.log.length : from
  step.before.log = before.log.slice(shared)
  step.after.log = after.log.slice(shared)
  return step as HH3Step
}

/** Numbers count on, lists gain and lose, records change by their fields; anything else is as it became. */
function redone(before: unknown, after: unknown, now: unknown): unknown {
  if (isSame(before, after)) return now
  if (isSame(before, now)) return after
  if (isNumber(before) && isNumber(after) && isNumber(now))
    return (now as number) + (after as number) - (before as number)
  if (Array.isArray(now) && Array.isArray(after)) {
    const [old, next, kept] = [before, after, now].map(
      (list) => new Set(Array.isArray(list) ? list.map((entry) => JSON.stringify(entry)) : []),
    )
    const left = now.filter((entry) => {
      const text = JSON.stringify(entry)
      return !old!.has(text) || next!.has(text)
    })
    const gained = after.filter((entry) => {
      const text = JSON.stringify(entry)
      return !old!.has(text) && !kept!.has(text)
    })
    return [...left, ...gained]
  }
  const [next, present] = [asRecord(after), asRecord(now)]
  if (!next || !present) return after
  const old = asRecord(before) ?? {}
  const result = { ...present }
  for (const key of new Set([...Object.keys(old), ...Object.keys(next)])) {
    // A vehicle without an entry has lost none.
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
  return {
    ...now,
    control: part('control'),
    counterOffensive: part('counterOffensive'),
    suddenDeath: part('suddenDeath'),
    vp: redoneBoth(before.vp, after.vp, now.vp),
    secondaries: redoneBoth(before.secondaries, after.secondaries, now.secondaries),
    markers: isSame(before.markers, now.markers)
      ? after.markers
      : now.markers
          .map(({ id, value }) => ({ id, value: value + valueIn(after, id) - valueIn(before, id) }))
          .filter(({ value }) => value > 0),
  }
}

/** What happens only once has happened already, or the battle has moved on from another place. */
function isOvertaken({ at, before, after }: HH3Step, now: HH3BattleSession): boolean {
  const isSudden = !before.mission?.suddenDeath && after.mission?.suddenDeath
  if (after.turn && (isSudden ? now.turn.over : !isSame(before.turn, now.turn))) return true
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
    const scored = before.mission.secondaries[side]
    return (
      after.mission.secondaries[side].some(
        (key) => !scored.includes(key) && now.mission.secondaries[side].includes(key),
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
  const { at, before, after } = step
  const next: HH3BattleSession = { ...now }
  for (const name of MAPS) {
    if (after[name]) Object.assign(next, { [name]: redone(before[name], after[name], now[name] ?? {}) })
  }
  if (after.turn)
    next.turn = before.turn?.over === after.turn.over ? after.turn : { ...now.turn, over: after.turn.over }
  if (before.lastScored !== after.lastScored && before.lastScored === now.lastScored)
    next.lastScored = after.lastScored
  if (after.linkCode) next.linkCode = after.linkCode
  if (before.mission && after.mission)
    next.mission = redoneMission(before.mission, after.mission, now.mission)
  if (before.ledgers && after.ledgers) {
    const ledgers = redoneBoth(before.ledgers, after.ledgers, now.ledgers)
    // The points of a player turn that is over are of no use any more.
    next.ledgers =
      at === stampOf(now)
        ? ledgers
        : (now.ledgers.map((ledger, side) => ({
            ...ledger,
            onceUsed: ledgers[side]!.onceUsed,
          })) as typeof ledgers)
  }
  next.log = redone(before.log, after.log, now.log) as HH3LogEntry[]
  return readHH3Session(next, true) ?? now
}
