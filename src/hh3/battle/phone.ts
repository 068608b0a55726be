import { exhaustiveRecord, isSameJson } from '@/basics/fields'
import { randomText } from '@/basics/ids'
import { isRecent } from '@/basics/isRecent'
import { memoize } from '@/basics/memoize'
import { asRecord, asText, asTrue, finiteNumber } from '@/basics/readers'
import type { HH3BattleLink } from './battleLink'
import type { EndedBattle } from './finalStateSync'
import type { HH3BattleSession, HH3RecordedStep } from './records'
import { revertsChange } from './steps'
import { isFromStorage } from './storedBattle'
import { type HH3Sync, INITIAL_SYNC_STATE, readSyncState, type SyncedBattle, withChange } from './sync'

// The state that a phone stores beside its battle, and the functions that lead from one state to the next.

export interface HH3Phone {
  /** Identifies this phone to the others in a room. */
  id: string
  seat: HH3Seat | undefined
  /** Which changes of both sides this phone's battle contains. */
  sync: HH3Sync
  /** `seat` and `sync` as they were last stored. */
  kept?: { seat: HH3Seat | undefined; sync: HH3Sync }
  /** The state of the battle that `sync` describes. Newer changes aren't in `sync` yet. */
  known: HH3BattleSession | null
  /**
   * The last step that was added to `sync`. Further changes made by the same tap become part of this step, as in the
   * undo history.
   */
  counted?: { past: object; before: HH3BattleSession | null; from: HH3Sync; to: HH3Sync }
  /** The last change received from another phone, as the states before and after it, and when it came. */
  heard?: { at: number; states: readonly [HH3BattleSession, HH3BattleSession] }
  /** When another phone last moved the battle on to another sub-phase. */
  movedAt: number
}

/** Which side of a battle a phone plays, or whether it only watches. */
export interface HH3Seat {
  /** Id of the battle. Absent until the battle has begun. */
  battle?: string
  as: HH3BattleLink['seat']
  /** The room to which the phone returns after a restart. */
  room?: string
  /** When the phone entered the room; absent once the battle has begun. */
  at?: number
  /** The other player has ended the battle. */
  ended?: true
  /**
   * Room in which the other player has started the next battle; this phone joins it once its current battle is
   * finished.
   */
  next?: string
}

/** Nobody reacts this fast: a tap within this time was meant for what was shown before the change. */
const UNSEEN_MS = 500

/** How long a side is remembered if no battle begins. */
const SETUP_KEPT_MS = 24 * 3_600_000

export const initialPhoneState = (): HH3Phone => ({
  id: `hh3-${randomText(8)}`,
  seat: undefined,
  sync: INITIAL_SYNC_STATE,
  known: null,
  movedAt: 0,
})

/* ---- Reading and storing the phone's state ---- */

/**
 * Restores what this device has stored: the phone's id, the side that it plays (`seat`) and its sync state. Returns
 * `phone` unchanged if no valid seat was stored.
 */
export function readPhoneState(text: string | null | undefined, phone: HH3Phone): HH3Phone {
  try {
    const stored = asRecord(JSON.parse(text ?? 'null')) ?? {}
    const { battle, as, room, at, ended, next, device } = stored
    if (!(as === 0 || as === 1 || as === 'watch')) return phone
    if (battle === undefined && Date.now() - finiteNumber(at) > SETUP_KEPT_MS) return phone
    const seat = exhaustiveRecord<HH3Seat>({
      battle: asText(battle),
      as,
      room: asText(room),
      at: battle === undefined ? finiteNumber(at) : undefined,
      ended: asTrue(ended),
      next: asText(next),
    })
    const sync = readSyncState(stored)
    return { ...phone, id: asText(device) ?? phone.id, seat, sync, kept: { seat, sync } }
  } catch {
    return phone
  }
}

const serializeStep = memoize((step: HH3RecordedStep) => JSON.stringify(step))

export function serializePhoneState({ id, seat, sync: { made, ...version } }: HH3Phone): string {
  const text = JSON.stringify({ ...seat, ...version, device: id })
  return `${text.slice(0, -1)},"made":[${made.map(serializeStep)}]}`
}

/* ---- In a room ---- */

/** The phone's seat in this battle, if it has one. */
export const seatInBattle = ({ seat }: HH3Phone, session: HH3BattleSession | null): HH3Seat | undefined =>
  seat?.battle === session?.id ? seat : undefined

/**
 * Returns the phone's state after it has entered a room. A phone that returns to its side goes on counting its changes:
 * if it began again at 0, other phones would ignore its battle.
 */
export function withRoomEntered(
  phone: HH3Phone,
  session: HH3BattleSession | null,
  code: string,
  as: HH3Seat['as'],
  ended?: EndedBattle,
): HH3Phone {
  const { room = session?.linkCode, as: before } = seatInBattle(phone, session) ?? {}
  const known = session ? before === as && room === code && phone : ended?.as === as && ended
  const sync = known ? known.sync : INITIAL_SYNC_STATE
  const isFirst = session && as !== 'watch' && !sync.rev
  return { ...phone, sync: isFirst ? withChange(sync, as, null, session) : sync }
}

/**
 * Adds the battle's latest change to `phone.sync`, if it was made in this window.
 * `past`: the undo history.
 * `linked`: this phone's role in its room.
 */
export function withChangesCounted(
  phone: HH3Phone,
  session: HH3BattleSession,
  past: readonly HH3BattleSession[],
  linked: HH3Seat['as'] | undefined,
): HH3Phone {
  const { known: before, sync, counted } = phone
  if (session === before) return phone
  const next = { ...phone, known: session }
  const as = linked ?? (before ? seatInBattle(phone, session)?.as : undefined)
  if (as === undefined || as === 'watch' || isFromStorage(session)) return next
  const step = counted?.past === past && counted.to === sync ? counted : { past, before, from: sync }
  const to = withChange(step.from, as, step.before, session)
  return { ...next, sync: to, counted: { ...step, to } }
}

/** Returns this phone's state, updated after a battle received from another phone has replaced its own. */
export function withBattleReceived(
  phone: HH3Phone,
  before: HH3BattleSession | null,
  { session, sync }: SyncedBattle,
): HH3Phone {
  const at = Date.now()
  return {
    ...phone,
    sync,
    known: session,
    heard: before?.id === session.id ? { at, states: [before, session] } : undefined,
    movedAt: isSameJson(before?.turn, session.turn) ? phone.movedAt : at,
  }
}

/* ---- Taps on what has just changed ---- */

/** Whether another phone moved the battle on so recently that this player can't have seen it yet. */
export const hasOtherPhoneJustAdvanced = ({ movedAt }: HH3Phone): boolean => isRecent(movedAt, UNSEEN_MS)

/** Whether a tap would clear what another phone has just marked: both players meant to set the same mark. */
export const isAccidentalUndo = (
  { heard }: HH3Phone,
  before: HH3BattleSession,
  after: HH3BattleSession,
): boolean =>
  heard !== undefined && isRecent(heard.at, UNSEEN_MS) && revertsChange(before, after, heard.states)
