import { withFields } from '@/basics/fields'
import { isRecent } from '@/basics/isRecent'
import { asRecord } from '@/basics/readers'
import type { BySide, Side } from './sides'
import { flip } from './sides'

/** A chess clock: the time that each side has used in a battle. All times are in milliseconds. */
export interface BattleClock {
  /** The battle's `startedAt` or id. */
  battle: string
  /** Time used so far. For the side whose clock is running, it is counted up to `since`. */
  used: BySide<number>
  running?: Side
  since?: number
  /** The side whose time was running when the clock was paused. */
  holder?: Side
  /** Time limit for each player. */
  limit?: number
  /** The player has asked to see the clock. */
  shown?: true
  /** The battle's latest round, turn and phase known to the clock, such as "2:me:fight". */
  at?: string
}

export const CLOCK_LIMIT_MINUTES = [60, 75, 90, 105, 120, 150, 180] as const

const SECOND = 1000
/** No turn takes this long, even with the phone asleep. A longer gap means that the phone's own clock was changed. */
const LONGEST_MS = 4 * 60 * 60_000

export const clockFor = (clock: BattleClock | null, battle: string): BattleClock =>
  clock?.battle === battle ? clock : { battle, used: { me: 0, opponent: 0 } }

/**
 * Whether the time since `since` is plausible. If it is negative or over four hours, the phone's own clock was changed.
 */
const canCount = ({ since = 0 }: BattleClock, now: number): boolean => isRecent(since, LONGEST_MS, now)

export function usedNow(clock: BattleClock, side: Side, now: number): number {
  const { used, running, since = now } = clock
  return used[side] + (running === side && canCount(clock, now) ? now - since : 0)
}

export const settleClock = (clock: BattleClock, now: number): BattleClock =>
  clock.running && clock.since !== undefined
    ? { ...clock, used: { ...clock.used, [clock.running]: usedNow(clock, clock.running, now) }, since: now }
    : clock

export const startedOn = (clock: BattleClock, side: Side, now: number): BattleClock =>
  withFields(settleClock(clock, now), { running: side, since: now, holder: undefined })

export const paused = (clock: BattleClock, now: number): BattleClock =>
  withFields(settleClock(clock, now), {
    running: undefined,
    since: undefined,
    holder: clock.running ?? clock.holder,
  })

export const handedTo = (clock: BattleClock, side: Side, now: number): BattleClock =>
  clock.running === flip(side) ? startedOn(clock, side, now) : clock

/** Moves the clock on to a position in the battle, which is in the turn of `side`. */
export function atPhase(clock: BattleClock, position: string, side: Side, now: number): BattleClock {
  if (clock.at === position) return clock
  if (clock.running) return { ...handedTo(clock, side, now), at: position }
  return withFields(clock, { holder: undefined, at: position })
}

/** Adds the stored times of the same battle to a clock that was used before the stored one had been read. */
export function withStoredClock(clock: BattleClock, stored: BattleClock | null): BattleClock {
  if (stored?.battle !== clock.battle) return clock
  const isStarted = clock.running !== undefined || clock.holder !== undefined
  const before = isStarted
    ? withFields(settleClock(stored, clock.since ?? 0), {
        running: undefined,
        since: undefined,
        holder: undefined,
      })
    : stored
  const used = (side: Side) => before.used[side] + clock.used[side]
  return { ...before, ...clock, used: { me: used('me'), opponent: used('opponent') } }
}

export const withLimit = (clock: BattleClock, limit: number | undefined): BattleClock =>
  withFields(clock, { limit: limit && limit > 0 ? limit : undefined })

/** Time that a side has left; below 0 once the time is up. */
export const remainingNow = (clock: BattleClock, side: Side, now: number): number | undefined =>
  clock.limit === undefined ? undefined : clock.limit - usedNow(clock, side, now)

export const clockInUse = ({ shown, running, limit, used }: BattleClock): boolean =>
  Boolean(shown || running || limit || used.me || used.opponent)

/** A time as text: "05:07", "1:02:03" */
export function formatClock(time: number): string {
  const seconds = Math.max(0, Math.floor(time / SECOND))
  const two = (value: number) => String(value).padStart(2, '0')
  const hours = Math.floor(seconds / 3600)
  const rest = `${two(Math.floor(seconds / 60) % 60)}:${two(seconds % 60)}`
  return hours ? `${hours}:${rest}` : rest
}

export const formatCountdown = (time: number): string =>
  time >= 0 ? formatClock(time) : `+${formatClock(-time)}`

/** The times that the battle's record keeps, in whole seconds; undefined if the clock was not used. */
export function clockTotals(
  clock: BattleClock | null,
  battle: string,
  now: number,
): BySide<number> | undefined {
  if (clock?.battle !== battle) return undefined
  const [me, opponent] = [usedNow(clock, 'me', now), usedNow(clock, 'opponent', now)]
  const whole = (time: number) => Math.round(time / SECOND) * SECOND
  return me + opponent < SECOND ? undefined : { me: whole(me), opponent: whole(opponent) }
}

const isTime = (value: unknown): value is number => Number.isFinite(value) && (value as number) >= 0

export function healClockTotals(value: unknown): BySide<number> | undefined {
  const { me, opponent } = asRecord(value) ?? {}
  return isTime(me) && isTime(opponent) ? { me: Math.round(me), opponent: Math.round(opponent) } : undefined
}
