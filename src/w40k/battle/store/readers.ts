/*
 * Turns stored battle data of unknown shape into values the app can use. The functions that read
 * or heal fall back to empty lists, fewer fields or undefined, while the guards built with `rowOf`
 * only tell whether a row fits and leave the consequence to their caller.
 */
import {
  asRecord,
  finiteNumber,
  isCount,
  isListOf,
  isName,
  isNumber,
  isText,
  optional,
  rowOf,
  type UnknownRecord,
} from '@/basics/readers'
import { type BySide, isSide } from '@/battle/sides'
import { isPhaseId } from '@/w40k/data/phases'
import type { BattleSession, TournamentTag } from '../records'

// Readers for stored battles. Each returns a value of the right type, or a harmless default.

const ROUNDS = 5

/**
 * Entries are converted in place rather than filtered out, so index 2 still stands for the third
 * round. A sixth entry is cut off, and anything but an array gives an empty list.
 */
export const readRounds = (value: unknown): number[] =>
  Array.isArray(value) ? value.slice(0, ROUNDS).map((points) => finiteNumber(points)) : []

export const readPrimaryByRound = ({ me, opponent }: UnknownRecord): BySide<number[]> => ({
  me: readRounds(me),
  opponent: readRounds(opponent),
})

/** Drops invalid fields; returns the same object if there are none. */
function keepValidFields(stored: UnknownRecord, test: (value: unknown) => boolean): UnknownRecord {
  const fields = Object.entries(stored)
  const known = fields.filter(([, value]) => test(value))
  // Filtering can only drop fields, so equal lengths mean that all were valid.
  return known.length === fields.length ? stored : Object.fromEntries(known)
}

/**
 * One bad count costs the whole field: `{ a: { x: 1 }, b: { x: 1, y: '2' } }` keeps only `a`, as
 * `Number.isFinite` doesn't convert text.
 */
export const readScoringTicks = (stored: UnknownRecord) =>
  keepValidFields(stored, (value) => {
    const counts = asRecord(value)
    return counts !== undefined && Object.values(counts).every((count) => Number.isFinite(count))
  }) as BattleSession['ticks']

export const readScoringWindowPoints = (stored: UnknownRecord) =>
  keepValidFields(stored, Number.isFinite) as BattleSession['windowPoints']

export const isBattlePositionWithHand = rowOf({
  round: isNumber,
  activeTurn: isSide,
  phase: isPhaseId,
  hand: isListOf(isText),
})

// ---- Rows of the logs ----

export const isLedgerRow = rowOf({
  id: isText,
  side: isSide,
  delta: isNumber,
  reason: isText,
  kind: isText,
  round: isNumber,
  turn: optional(isSide),
  phase: optional(isText),
  unit: optional(isText),
  by: optional(isText),
  vp: optional(isNumber),
})
/**
 * A card without `roundScored` and `points` passes, so one that was drawn but not scored is valid.
 */
export const isCardRow = rowOf({
  id: isText,
  side: isSide,
  name: isText,
  roundDrawn: isNumber,
  roundScored: optional(isNumber),
  points: optional(isNumber),
  choice: optional(isText),
})
export const isArmyChoicePick = rowOf({
  side: isSide,
  owner: optional(isText),
  by: optional(isText),
  rule: isText,
  option: isText,
  round: isNumber,
})
export const isDestroyedLogEntry = rowOf({
  side: isSide,
  name: isText,
  uid: optional(isText),
  round: isNumber,
})

// ---- Lists as they were played ----

export const isArchivedList = rowOf({
  id: isText,
  faction: isText,
  factionName: isText,
  detachments: isListOf(isText),
  points: isNumber,
  units: isListOf(
    rowOf({ name: isText, unitId: optional(isText), points: isNumber, wargear: optional(isListOf(isText)) }),
  ),
})

// ---- Tournaments ----

export const TOURNAMENT_NAME_MAX = 80
export const TOURNAMENT_ROUNDS_MAX = 8

export function healTournamentTag(value: unknown): TournamentTag | undefined {
  const { id, name, rounds, round } = asRecord(value) ?? ({} as UnknownRecord)
  // The order matters: `rounds` is checked before it serves as the limit for `round`. A tag with
  // `rounds` 5 and `round` 6 is refused as a whole, not corrected.
  const valid =
    isName(id, 64) &&
    isName(name, TOURNAMENT_NAME_MAX) &&
    isCount(rounds, TOURNAMENT_ROUNDS_MAX) &&
    isCount(round, rounds)
  return valid ? (value as TournamentTag) : undefined
}
