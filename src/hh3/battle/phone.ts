import { everyField, isSame } from '@/basics/fields'
import { randomText } from '@/basics/ids'
import { isWithin } from '@/basics/isWithin'
import { asFlag, asRecord, asText, finite } from '@/basics/readers'
import { remember } from '@/basics/remember'
import type { HH3BattleLink } from './battleLink'
import type { Ended } from './lastWord'
import type { HH3BattleSession, HH3Step } from './records'
import { revokes } from './steps'
import { wasRead } from './storedBattle'
import { type HH3Sync, NOT_SYNCED, readSync, type Synced, withChange } from './sync'

/** What a phone keeps beside its battle: plain functions from one record to the next. */

export interface HH3Phone {
  /** By which the other phones of a room know it. */
  id: string
  seat: HH3Seat | undefined
  /** Which changes of both sides its battle holds. */
  sync: HH3Sync
  /** Both as they were last stored. */
  kept?: { seat: HH3Seat | undefined; sync: HH3Sync }
  /** The battle up to the changes that are counted there, or as it was read. */
  known: HH3BattleSession | null
  /** The step that was counted last: what the same event changes further belongs to it, as it does for the way back. */
  counted?: { past: object; before: HH3BattleSession | null; from: HH3Sync; to: HH3Sync }
  /** What another phone has changed last, and when. */
  heard?: { at: number; states: readonly [HH3BattleSession, HH3BattleSession] }
  /** When another phone has last moved the battle on. */
  movedAt: number
}

/** Which side of a battle a phone plays, or whether it only watches. */
export interface HH3Seat {
  /** Absent until the battle has begun. */
  battle?: string
  as: HH3BattleLink['seat']
  /** It goes back there after a restart. */
  room?: string
  /** When it was taken, as long as there is no battle. */
  at?: number
  /** The other player has ended the battle. */
  ended?: true
  /** The room in which that player has begun the next one: this phone goes there once it is through with its own. */
  next?: string
}

/** Nobody answers so fast to what they see: a tap was meant for what stood there before. */
const UNSEEN_MS = 500

/** Who comes back later begins anew. */
const SETUP_KEPT_MS = 24 * 3_600_000

export const newPhone = (): HH3Phone => ({
  id: `hh3-${randomText(8)}`,
  seat: undefined,
  sync: NOT_SYNCED,
  known: null,
  movedAt: 0,
})

/* ---- On the device ---- */

/** This phone with what the device has kept of it; where that is no seat, it stays as it is. */
export function readPhone(text: string | null | undefined, phone: HH3Phone): HH3Phone {
  try {
    const stored = asRecord(JSON.parse(text ?? 'null')) ?? {}
    const { battle, as, room, at, ended, next, device } = stored
    if (!(as === 0 || as === 1 || as === 'watch')) return phone
    if (battle === undefined && Date.now() - finite(at) > SETUP_KEPT_MS) return phone
    const seat = everyField<HH3Seat>({
      battle: asText(battle),
      as,
      room: asText(room),
      at: battle === undefined ? finite(at) : undefined,
      ended: asFlag(ended),
      next: asText(next),
    })
    const sync = readSync(stored)
    return { ...phone, id: asText(device) ?? phone.id, seat, sync, kept: { seat, sync } }
  } catch {
    return phone
  }
}

const stepText = remember((step: HH3Step) => JSON.stringify(step))

export function phoneText({ id, seat, sync: { made, ...version } }: HH3Phone): string {
  const text = JSON.stringify({ ...seat, ...version, device: id })
  return `${text.slice(0, -1)},"made":[${made.map(stepText)}]}`
}

/* ---- In a room ---- */

/** Its seat in the battle that is there. */
export const seatIn = ({ seat }: HH3Phone, session: HH3BattleSession | null): HH3Seat | undefined =>
  seat?.battle === session?.id ? seat : undefined

/**
 * Only who comes back to a side of this battle knows what the other phones have of it. After the battle that this phone has
 * `ended` in the room, the next one there counts on: so it is the newer one.
 */
export function entering(
  phone: HH3Phone,
  session: HH3BattleSession | null,
  code: string,
  as: HH3Seat['as'],
  ended?: Ended,
): HH3Phone {
  const { room = session?.linkCode, as: before } = seatIn(phone, session) ?? {}
  const known = session ? before === as && room === code && phone : ended?.as === as && ended
  const sync = known ? known.sync : NOT_SYNCED
  const isFirst = session && as !== 'watch' && !sync.rev
  return { ...phone, sync: isFirst ? withChange(sync, as, null, session) : sync }
}

/**
 * Counts what was changed here, but not what came from the room, or from another window. `past` is the way back; without a
 * link, a phone counts for the side that it comes back to.
 */
export function withCounted(
  phone: HH3Phone,
  session: HH3BattleSession,
  past: readonly HH3BattleSession[],
  linked: HH3Seat['as'] | undefined,
): HH3Phone {
  const { known: before, sync, counted } = phone
  if (session === before) return phone
  const next = { ...phone, known: session }
  const as = linked ?? (before ? seatIn(phone, session)?.as : undefined)
  if (as === undefined || as === 'watch' || wasRead(session)) return next
  const step = counted?.past === past && counted.to === sync ? counted : { past, before, from: sync }
  const to = withChange(step.from, as, step.before, session)
  return { ...next, sync: to, counted: { ...step, to } }
}

/** Another phone's battle takes the place of this one's. */
export function withHeard(
  phone: HH3Phone,
  before: HH3BattleSession | null,
  { session, sync }: Synced,
): HH3Phone {
  const at = Date.now()
  return {
    ...phone,
    sync,
    known: session,
    heard: before?.id === session.id ? { at, states: [before, session] } : undefined,
    movedAt: isSame(before?.turn, session.turn) ? phone.movedAt : at,
  }
}

/* ---- Taps on what has just changed ---- */

/** Whether another phone has moved the battle on before this one's player can have seen it. */
export const hasJustMoved = ({ movedAt }: HH3Phone): boolean => isWithin(movedAt, UNSEEN_MS)

/** Both players have marked the same: the second tap would take the mark away again. */
export const isMeantBefore = (
  { heard }: HH3Phone,
  before: HH3BattleSession,
  after: HH3BattleSession,
): boolean => heard !== undefined && isWithin(heard.at, UNSEEN_MS) && revokes(before, after, heard.states)
