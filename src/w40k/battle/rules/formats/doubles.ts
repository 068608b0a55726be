import { clampPointsLimit } from '@/basics/pointsLimit'
import type { Side } from '@/battle/sides'
import { trk } from '@/i18n/tr'
import { CHAPTERS } from '@/w40k/data/chapters'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { ForceKind } from '../../force'
import type { BattlePosition } from '../../records'

// Doubles: two teams of two players, each with an army.

type Army = SharedArmy | undefined

// ---- Whether two armies fight as one ----

const familyOf = (factionId: string): string =>
  CHAPTERS.includes(factionId) ? 'adeptus-astartes' : factionId

export const FORCE_KIND_LABEL: Readonly<Record<ForceKind, string>> = {
  unified: trk('Unified force'),
  convenience: trk('Force of convenience'),
  single: trk('Single army'),
}

export const FORCE_KIND_NOTE: Readonly<Record<ForceKind, string>> = {
  unified: trk('Friendly models, shared transports, one set of army rules.'),
  convenience: trk('Not friendly, no shared transports, each army keeps its own rules.'),
  single: trk('One army.'),
}

export function forceKindOf(factionIds: readonly (string | undefined)[]): ForceKind {
  const known = factionIds.flatMap((id) => id || [])
  if (known.length < 2) return 'single'
  return new Set(known.map(familyOf)).size === 1 ? 'unified' : 'convenience'
}

export const forceKind = (armies: readonly Army[]): ForceKind =>
  forceKindOf(armies.map((army) => army?.faction))

// ---- The seats of the other team ----

export interface OpposingSlot {
  /** The seat of the room that the army came from; absent if it was entered by hand. */
  seatId?: string
  army: SharedArmy
}

export interface RoomSeat {
  id: string
  team: string
  army?: SharedArmy
}

/**
 * Compares ids, since a list may have been renamed. Lists that were entered by hand have no id, so their names and
 * factions are compared.
 */
export const isSameSharedList = (one: SharedArmy, other: SharedArmy): boolean =>
  one.listId === other.listId &&
  (one.listId !== undefined || (one.name === other.name && one.faction === other.faction))

/** Puts the armies of the other team's seats into the slots of the opponent and their teammate. */
export function routeOpposingSeats(
  slots: readonly (OpposingSlot | undefined)[],
  seats: readonly RoomSeat[],
): (OpposingSlot | undefined)[] {
  const next = [slots[0], slots[1]]
  const seated = new Set(seats.flatMap(({ id, army }) => (army ? [id] : [])))
  for (const { id, army } of seats) {
    if (!army) continue
    const tests: ((slot: OpposingSlot | undefined) => boolean)[] = [
      (slot) => slot?.seatId === id,
      // Find the slot that already has this army, entered by hand or sent by the same phone before it was restarted.
      (slot) =>
        slot !== undefined &&
        (!slot.seatId || army.listId !== undefined) &&
        isSameSharedList(slot.army, army),
      (slot) => slot === undefined,
      (slot) => !slot?.seatId || !seated.has(slot.seatId),
    ]
    const place = tests.map((test) => next.findIndex(test)).find((at) => at >= 0)
    if (place !== undefined) next[place] = { seatId: id, army }
  }
  return next
}

// ---- Game sizes ----

export function gameSizeForList(limit: number | undefined, doubles: boolean): number {
  const single = clampPointsLimit(limit)
  return doubles ? clampPointsLimit(single * 2) : single
}

/** The game size after switching doubles on or off. A size that the player set by hand is kept. */
export const gameSizeOnSwitch = (current: number, limit: number | undefined, doubles: boolean): number =>
  limit && current === gameSizeForList(limit, !doubles) ? gameSizeForList(limit, doubles) : current

// ---- Phones that return or watch ----

export type BeginButtonAction = 'resume' | 'fix-the-details' | 'watch' | 'begin'

export function returningSeatOffer(seat: {
  hasSession: boolean
  beginDeclined: boolean
  teamHasTracker: boolean
}): BeginButtonAction {
  if (seat.hasSession) return 'resume'
  if (seat.beginDeclined) return 'fix-the-details'
  return seat.teamHasTracker ? 'watch' : 'begin'
}

/** The battle's position, from the point of view of the phone that tracks it. */
export type PositionSentByTracker = Pick<BattlePosition, 'round' | 'phase'> & {
  activeTurn?: Side
  firstTurn?: Side
}

export interface WatchedBattlePosition extends Pick<BattlePosition, 'round' | 'phase'> {
  ourTurn: boolean
  firstTurnOurs?: boolean
}

export function watchedPosition(
  mine: PositionSentByTracker | undefined,
  theirs: PositionSentByTracker | undefined,
  heardLast?: 'mine' | 'theirs',
): WatchedBattlePosition | undefined {
  const seen = heardLast === 'theirs' ? (theirs ?? mine) : (mine ?? theirs)
  if (!seen) return undefined
  const ours: Side = seen === theirs ? 'opponent' : 'me'
  return {
    round: seen.round,
    phase: seen.phase,
    ourTurn: seen.activeTurn === ours,
    ...(seen.firstTurn && { firstTurnOurs: seen.firstTurn === ours }),
  }
}
