/*
 * Combines stored tournaments with the games tagged for them into views that show the score, the
 * next round and whether the tournament is over. A game belongs to a tournament only through its
 * tag, which also carries enough to rebuild a tournament that isn't stored here. `runViews` does
 * the matching, and `activeRunForSetup` picks from its result. Stored values and tags are checked
 * before use, and nothing here writes to a store.
 */
import { exhaustiveRecord, withFields } from '@/basics/fields'
import { groupBy } from '@/basics/grouping'
import { randomText } from '@/basics/ids'
import { DEFAULT_POINTS_LIMIT } from '@/basics/pointsLimit'
import { asRecord, asText, isCount, isName, type UnknownRecord } from '@/basics/readers'
import { EDITION_IF_UNNAMED } from '@/w40k/data/editionIds'
import { asEdition } from '@/w40k/lists/readers'
import type { BattleRecord, BattleResult, TournamentRun, TournamentTag } from '../records'
import { asGameType } from '../rules/formats/gameTypes'
import { battleTally } from '../rules/results'
import { healTournamentTag, TOURNAMENT_NAME_MAX, TOURNAMENT_ROUNDS_MAX } from '../store/readers'

// The tournaments that a player takes part in, with the games that count for them.

const SUGGEST_DAYS = 3
const MOST_POINTS = 100_000
const DAY_MS = 86_400_000
/**
 * Checks only the shape, so 2026-13-40 passes too. The fixed width lets dates be ordered by
 * comparing them as text.
 */
const DATE = /^\d{4}-\d{2}-\d{2}$/

const isDate = (value: unknown): value is string => typeof value === 'string' && DATE.test(value)

/**
 * The random part tells apart ids made within the same millisecond.
 */
export const newRunId = (): string => `tr-${Date.now().toString(36)}-${randomText(6)}`

/**
 * Reads a stored tournament. Without a valid id, name, date, number of rounds or points limit it
 * is dropped; any other field that can't be read gets a default or stays undefined.
 */
export function healTournamentRun(value: unknown): TournamentRun | undefined {
  // A value that isn't a record becomes an empty one, which then fails the check of the id.
  const run = asRecord(value) ?? ({} as UnknownRecord)
  const { id, name, date, rounds, pointsLimit, gameType } = run
  const isRun =
    isName(id, 64) &&
    isName(name, TOURNAMENT_NAME_MAX) &&
    isDate(date) &&
    isCount(rounds, TOURNAMENT_ROUNDS_MAX) &&
    isCount(pointsLimit, MOST_POINTS)
  if (!isRun) return undefined
  return exhaustiveRecord<TournamentRun>({
    id,
    name,
    date,
    armyId: asText(run.armyId) ?? '',
    armyName: asText(run.armyName) ?? '',
    factionId: asText(run.factionId) ?? '',
    pointsLimit,
    gameType: asGameType(gameType),
    mode: run.mode === 'fixed' ? 'fixed' : 'tactical',
    rounds,
    edition: asEdition(run.edition) ?? EDITION_IF_UNNAMED,
    createdAt: asText(run.createdAt) ?? new Date(0).toISOString(),
    finishedAt: asText(run.finishedAt),
    updatedAt: asText(run.updatedAt),
  })
}

/**
 * The name and the number of rounds go into every tag, so that a device without the stored
 * tournament can rebuild it from the games.
 */
export const tagFor = ({ id, name, rounds }: TournamentRun, round: number): TournamentTag => ({
  id,
  name,
  round,
  rounds,
})

export interface TournamentRunView {
  run: TournamentRun
  /** Whether the tournament is stored on this device. The others are rebuilt from their games. */
  local: boolean
  /** The oldest first, as in `byRound`. */
  games: BattleRecord[]
  /**
   * A round can hold several games. Rounds without a game have no entry, which is how the next
   * round is found.
   */
  byRound: ReadonlyMap<number, BattleRecord[]>
  tally: Record<BattleResult, number>
  vpFor: number
  vpAgainst: number
  /** The first round without a game. */
  nextRound?: number
  /**
   * A stored tournament is over once it has a `finishedAt`, a rebuilt one once each of its rounds
   * has a game.
   */
  finished: boolean
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

/** Wins, losses and draws, such as "3-1-0". */
export const recordLine = ({ tally: { win, loss, draw } }: Pick<TournamentRunView, 'tally'>): string =>
  [win, loss, draw].join('-')

function viewOf(run: TournamentRun, played: readonly BattleRecord[], local: boolean): TournamentRunView {
  // Sorts a copy, by the day of play and then by the time of logging, so the caller's array keeps
  // its order.
  const games = [...played].sort(
    (a, b) => a.date.localeCompare(b.date) || a.createdAt.localeCompare(b.createdAt),
  )
  const byRound = groupBy(games, ({ tournament }) => tournament?.round)
  const rounds = Array.from({ length: run.rounds }, (_, at) => at + 1)
  // With 4 rounds and games in rounds 1 and 3, this is 2; with games in all four, it is undefined.
  // A game whose round is above `run.rounds` still counts in the tally and the points.
  const nextRound = rounds.find((round) => !byRound.has(round))
  return {
    run,
    local,
    games,
    byRound,
    tally: battleTally(games),
    vpFor: sum(games.map(({ myScore }) => myScore)),
    vpAgainst: sum(games.map(({ opponentScore }) => opponentScore)),
    nextRound,
    finished: local ? run.finishedAt !== undefined : nextRound === undefined,
  }
}

/** Rebuilds a tournament that is stored on another device, as far as its games tell. */
function rebuiltView(tag: TournamentTag, games: readonly BattleRecord[]): TournamentRunView | undefined {
  // The earliest game supplies the date, the army and the points limit, so logging a later game
  // doesn't change them.
  const [oldest] = [...games].sort(
    (a, b) => a.date.localeCompare(b.date) || a.createdAt.localeCompare(b.createdAt),
  )
  if (!oldest) return undefined
  const run = withFields<TournamentRun>({
    id: tag.id,
    name: tag.name,
    rounds: tag.rounds,
    date: oldest.date,
    armyId: oldest.rosterId ?? '',
    armyName: oldest.rosterName,
    factionId: oldest.myFactionId,
    pointsLimit: oldest.pointsLimit ?? DEFAULT_POINTS_LIMIT,
    gameType: oldest.gameType,
    mode: 'tactical',
    edition: EDITION_IF_UNNAMED,
    createdAt: oldest.createdAt,
  })
  return viewOf(run, games, false)
}

/** All tournaments: the unfinished ones first, then the latest. */
export function runViews(
  runs: readonly TournamentRun[],
  battles: readonly BattleRecord[],
): TournamentRunView[] {
  // The first game found for an id supplies the tag for the whole group, so its name and number of
  // rounds win if the tags differ. Games without a usable tag are skipped.
  const games = new Map<string, { tag: TournamentTag; played: BattleRecord[] }>()
  for (const battle of battles) {
    const tag = healTournamentTag(battle.tournament)
    if (!tag) continue
    const group = games.get(tag.id)
    if (group) group.played.push(battle)
    else games.set(tag.id, { tag, played: [battle] })
  }
  // If an id is stored twice, the later entry wins, so each id gives one view.
  const kept = new Map(runs.map((run) => [run.id, run]))
  const views = [...kept.values()].map((run) => viewOf(run, games.get(run.id)?.played ?? [], true))
  for (const [id, { tag, played }] of games) {
    // A stored tournament takes precedence over what its games tell, so only ids that aren't
    // stored are rebuilt.
    const view = kept.has(id) ? undefined : rebuiltView(tag, played)
    if (view) views.push(view)
  }
  // `Number` turns false into 0 and true into 1, which puts unfinished tournaments first.
  return views.sort(
    (a, b) =>
      Number(a.finished) - Number(b.finished) ||
      b.run.date.localeCompare(a.run.date) ||
      a.run.name.localeCompare(b.run.name),
  )
}

/** NaN if either text isn't a date. */
const daysBetween = (from: string, to: string): number =>
  isDate(from) && isDate(to)
    ? (Date.parse(`${to}T00:00Z`) - Date.parse(`${from}T00:00Z`)) / DAY_MS
    : Number.NaN

/** The tournament to which a game of this day probably belongs. */
export function activeRunForSetup(
  views: readonly TournamentRunView[],
  today: string,
): TournamentRunView | undefined {
  const isNear = ({ run }: TournamentRunView) => {
    // Negative before the tournament begins: -1 is the day before. NaN fails both comparisons, so
    // a tournament with an unreadable date is never offered.
    const days = daysBetween(run.date, today)
    return days >= -1 && days <= SUGGEST_DAYS
  }
  // A stored tournament with a game in every round may still be unfinished, but has no round left
  // to offer. Among several that fit, the one that began last wins, then the one created last.
  return views
    .filter((view) => !view.finished && view.nextRound !== undefined && isNear(view))
    .sort((a, b) => b.run.date.localeCompare(a.run.date) || b.run.createdAt.localeCompare(a.run.createdAt))[0]
}

/** The changes that take a removed tournament's tag off its games. The games stay in the log. */
export const untagRun = (battles: readonly BattleRecord[], runId: string) =>
  battles
    .filter(({ tournament }) => healTournamentTag(tournament)?.id === runId)
    .map(({ id }) => ({ id, update: { tournament: undefined } }))
