/*
 * Merges a battle's three logs (command points, destroyed units and army choices) into one list of
 * moves, then sorts it into rounds and, within a round, into groups by turn and phase. fullReport
 * does that work once for the whole report, after the sides and rounds of the entries have been
 * forced into known values. The text functions further down take one finished move or group at a
 * time and do no sorting or counting. Entries may hold values of wrong types, so fields are
 * checked as they are read rather than trusted to match their declared types.
 */
import { memoize } from '@/basics/memoize'
import { finiteNumber, within } from '@/basics/readers'
import type { BySide, Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import { isPhaseId, type PhaseId } from '@/w40k/data/phases'
import type { ArmyChoicePick, BattleRecord, CpLogEntry, DestroyedLogEntry } from '../records'
import { cpEntryText, cpKindLabel } from '../rules/ledgerTexts'
import { positionIndex } from '../rules/positions'
import { outOfPhaseNote, phaseTitle } from '../rules/rows/phaseTexts'

// A battle move by move, from the logs in its record. Texts are made only when a row is shown.

export const MAX_LOGGED_ROUNDS = 8

/**
 * This kind tells which log an entry came from. It is not the entry's own kind: a stratagem is a
 * source of kind 'cp' whose entry.kind is 'stratagem'.
 */
type Source =
  | { kind: 'cp'; entry: CpLogEntry }
  | { kind: 'destroyed'; entry: DestroyedLogEntry }
  | { kind: 'choice'; entry: ArmyChoicePick }

export type ReportMove = Source & {
  /** Unique within the report. */
  id: string
  /**
   * Whose move it was, which can differ from place.turn: a stratagem used in the other side's turn
   * has side 'me' and turn 'opponent'.
   */
  side: Side
  round: number
  /** Scored points, and moves without a known phase, are listed before the turns of their round. */
  place: { turn: Side; phase: PhaseId } | 'scoring' | 'other'
}

export interface ReportGroup {
  /**
   * 'scoring', 'other', or turn and phase together, such as 'me:shooting'. Unique within a round
   * but not across rounds.
   */
  key: string
  place: ReportMove['place']
  moves: ReportMove[]
}

export interface FullReport {
  /** False if the battle has no ledger, such as one that was logged by hand. */
  hasLog: boolean
  /**
   * Runs from round 1 without gaps, so a round in which nothing was logged is still here, with no
   * groups.
   */
  rounds: { round: number; groups: ReportGroup[] }[]
  /**
   * Counts leave out undone moves, although those are still listed in the groups. The total can
   * thus be lower than the number of rows.
   */
  moves: number
  stratagems: number
  destroyed: number
}

/**
 * Anything other than exactly 'opponent' counts as 'me', including a missing value.
 */
const sideOf = (value: unknown): Side => (value === 'opponent' ? 'opponent' : 'me')
export const textOrEmpty = (value: unknown): string => (typeof value === 'string' ? value : '')
/**
 * Keeps a logged round inside the range that the report can show: round 11 is listed under round
 * 8.
 */
const roundOf = (value: unknown): number => within(value, 1, MAX_LOGGED_ROUNDS)

const isScore = ({ kind }: CpLogEntry): boolean => kind === 'primary' || kind === 'secondary'

export const isUndone = (move: ReportMove): boolean => move.kind === 'cp' && move.entry.undone === true

/**
 * Turn and phase must both be valid to place an entry in a turn. A score that has both is listed
 * in that phase, and a manual change with phase 'shooting' but no turn goes to 'other'.
 */
function placeOfEntry(entry: CpLogEntry): ReportMove['place'] {
  const { turn, phase } = entry
  if ((turn === 'me' || turn === 'opponent') && isPhaseId(phase)) return { turn, phase }
  return isScore(entry) ? 'scoring' : 'other'
}

const placeOf = (source: Source): ReportMove['place'] =>
  source.kind === 'cp'
    ? placeOfEntry(source.entry)
    : {
        turn: sideOf(source.entry.turn),
        phase: isPhaseId(source.entry.phase) ? source.entry.phase : 'command',
      }

/**
 * Compares times as text, which is chronological for ISO timestamps of one format. Entries without
 * a time get '' and come first; equal times keep their given order, since the sort is stable.
 */
const inTime = <T>(items: readonly T[], entryOf: (item: T) => { at?: unknown }): T[] =>
  items
    .map((item) => ({ item, at: textOrEmpty(entryOf(item).at) }))
    .sort((a, b) => (a.at === b.at ? 0 : a.at < b.at ? -1 : 1))
    .map(({ item }) => item)

function movesOf({ cpLog = [], destroyedLog = [], armyChoices = [] }: BattleRecord): ReportMove[] {
  const sources: Source[] = [
    // Leave out undos, since the undone entry itself is struck through. Also leave out the command points that every
    // turn brings.
    ...cpLog
      .filter(({ kind }) => kind !== 'undo' && kind !== 'turn')
      .map((entry) => ({ kind: 'cp', entry }) as const),
    ...destroyedLog.map((entry) => ({ kind: 'destroyed', entry }) as const),
    ...armyChoices.map((entry) => ({ kind: 'choice', entry }) as const),
  ]
  // The id is the position in the merged list before sorting, so it is unique even if two log
  // entries share an id of their own.
  const moves = sources.map((source, at) => ({
    ...source,
    id: String(at),
    side: sideOf(source.entry.side),
    round: roundOf(source.entry.round),
    place: placeOf(source),
  }))
  return inTime(moves, ({ entry }) => entry)
}

const keyOf = (place: ReportMove['place']): string =>
  typeof place === 'string' ? place : `${place.turn}:${place.phase}`

function groupsOf(moves: readonly ReportMove[], round: number, firstTurn: Side): ReportGroup[] {
  const groups = new Map<string, ReportGroup>()
  for (const move of moves) {
    const key = keyOf(move.place)
    const group = groups.get(key) ?? { key, place: move.place, moves: [] }
    group.moves.push(move)
    groups.set(key, group)
  }
  // The negative values put scores first and moves without a phase second, which relies on
  // positionIndex not going below zero. The first player matters here because it decides whose
  // turn comes earlier in the round.
  const order = ({ place }: ReportGroup) => {
    if (typeof place === 'string') return place === 'scoring' ? -2 : -1
    return positionIndex({ round, activeTurn: place.turn, phase: place.phase }, firstTurn)
  }
  return [...groups.values()].sort((a, b) => order(a) - order(b))
}

/** How many units are destroyed at the end of the log. One that came back and fell again counts once. */
function unitsDestroyed(log: readonly DestroyedLogEntry[] = []): number {
  // Going through the log in time order lets the last mark of a unit replace earlier ones:
  // destroyed, back, destroyed again leaves one true. The JSON key keeps the four fields apart, so
  // their texts can't run together into the same key.
  const units = new Map<string, boolean>()
  for (const { side, name, uid, list, dead } of inTime(log, (entry) => entry))
    units.set(JSON.stringify([side, name, uid, list]), dead)
  return [...units.values()].filter((dead) => dead === true).length
}

export const fullReport = memoize((battle: BattleRecord): FullReport => {
  const moves = movesOf(battle)
  const hasLog = battle.cpLog !== undefined
  // The rounds played count only if there is a log. A battle entered by hand with no moves
  // therefore gets no rounds at all, while a logged one also shows its quiet last rounds.
  const last = Math.max(hasLog ? roundOf(battle.roundsPlayed) : 0, ...moves.map(({ round }) => round))
  const firstTurn = sideOf(battle.firstTurn)
  const counted = moves.filter((move) => !isUndone(move))
  return {
    hasLog,
    rounds: Array.from({ length: last }, (_, at) => at + 1).map((round) => ({
      round,
      groups: groupsOf(
        moves.filter((move) => move.round === round),
        round,
        firstTurn,
      ),
    })),
    moves: counted.length,
    stratagems: counted.filter(({ kind, entry }) => kind === 'cp' && entry.kind === 'stratagem').length,
    destroyed: unitsDestroyed(battle.destroyedLog),
  }
})

// ---- Texts ----

export const sideName = (side: Side): string => (side === 'me' ? tr('You') : tr('Opponent'))

/**
 * An empty seat name falls back to "You" or "Opponent" too, because of || instead of ??.
 */
export function reportGroupTitle({ place }: ReportGroup, seats: Partial<BySide<string>> = {}): string {
  if (place === 'scoring') return tr('Round scoring')
  if (place === 'other') return tr('Also this round')
  return `${seats[place.turn] || sideName(place.turn)} · ${phaseTitle(place.phase)}`
}

export function moveText(move: ReportMove): string {
  if (move.kind === 'cp') return cpEntryText({ ...move.entry, reason: textOrEmpty(move.entry.reason) })
  if (move.kind === 'choice')
    return joinWithColon(tg(textOrEmpty(move.entry.rule)), tg(textOrEmpty(move.entry.option)))
  const unit = tg(textOrEmpty(move.entry.name))
  return move.entry.dead === true ? tr('{unit} destroyed', { unit }) : tr('{unit} back in play', { unit })
}

/**
 * Empty parts are dropped before joining, so no stray separators appear: a stratagem on Boyz by
 * Ana gives "Stratagem · Boyz · Ana", and one without a unit or player just "Stratagem".
 */
export function moveDetail(move: ReportMove): string {
  if (move.kind === 'destroyed')
    return move.entry.dead === true ? tr('Unit destroyed') : tr('Mark taken back')
  if (move.kind === 'choice')
    return [tr('Army rule choice'), textOrEmpty(move.entry.owner ?? move.entry.by)]
      .filter(Boolean)
      .join(' · ')
  const { entry } = move
  return [cpKindLabel(entry.kind), tg(textOrEmpty(entry.unit)), textOrEmpty(entry.by), outOfPhaseNote(entry)]
    .filter(Boolean)
    .join(' · ')
}

/** The victory points of a scoring move, or the command points of any other; undefined where a move has none. */
export function pointsOfMove(move: ReportMove): { vp: number } | { cp: number } | undefined {
  // A score of 0 points is kept as { vp: 0 }, since scoring nothing is a result worth showing. A
  // command point change of 0 gives undefined instead.
  if (move.kind !== 'cp') return undefined
  if (isScore(move.entry)) return { vp: finiteNumber(move.entry.vp) }
  const cp = finiteNumber(move.entry.delta)
  return cp === 0 ? undefined : { cp }
}

/** Puts a plus sign before positive numbers: "+2", "-1". */
export const numberWithSign = (amount: number): string => `${amount > 0 ? '+' : ''}${amount}`
