import { COUNT_FIELD_OF_RESULT } from '@/basics/gameResult'
import { groupBy } from '@/basics/grouping'
import { shuffle } from '@/basics/shuffle'
import { tr, trn } from '@/i18n/tr'
import { dayOfTime, prettyDate } from '@/ui/dates'
import { ADJUSTMENT_POINTS, ADJUSTMENT_REASON, ESCALATION_POINTS, ESCALATION_WEEKS } from './kinds'
import type { EscalationStep, Event, EventAdjustment, EventPlayer, LeagueSettings, Pairing } from './records'
import { isPlayed, type PlayedPairing, resultForSeat } from './seatResult'
import {
  compareTexts,
  matchAvoidingRematches,
  type ProposedPairing,
  playedSet,
  proposedPairings,
} from './swiss'

// Leagues and other events whose players log their own games: which games count, standings, points limits by week,
// rounds.

type Settings = Partial<LeagueSettings>

const DEFAULT_LEAGUE: LeagueSettings = { winPoints: 3, drawPoints: 1, lossPoints: 0, ranking: 'accumulate' }

export const leagueConfig = (settings?: Settings): LeagueSettings => ({ ...DEFAULT_LEAGUE, ...settings })

// ---- Times and days ----

/** Parses a time from the service, which may lack a time zone or have more digits than some engines can parse. */
function when(time: string): number {
  const zoned = /(?:z|[+-]\d{2}(?::?\d{2})?)$/i.test(time.slice(10))
  const exact = Date.parse(zoned ? time : `${time}Z`)
  return Number.isNaN(exact) ? Date.parse(`${time.slice(0, 19)}Z`) : exact
}

const DAY_MS = 86_400_000
const dayIndex = (day: string): number => Date.parse(`${day.slice(0, 10)}T00:00:00Z`) / DAY_MS

/** The day of the game in the player's own time zone. */
export function gameDay({ createdAt }: { createdAt?: string }): string | undefined {
  if (!createdAt) return undefined
  const time = when(createdAt)
  return Number.isNaN(time) ? createdAt.slice(0, 10) : dayOfTime(new Date(time).toISOString())
}

function inSeason(game: Pick<Pairing, 'createdAt'>, { seasonStart, seasonEnd }: Settings): boolean {
  const day = gameDay(game)
  return !day || ((!seasonStart || day >= seasonStart) && (!seasonEnd || day <= seasonEnd))
}

// ---- Which games count ----

type Game = Pick<Pairing, 'id' | 'p1' | 'p2' | 'p1Score' | 'p2Score' | 'result' | 'createdAt'>

const sideKey = (game: string, player: string): string => `${game}|${player}`

/**
 * Finds the games that count for the standings (`counted`), and the players for whom they count (`counts`). A game
 * doesn't count for a player who has already reached `maxGames`.
 */
export function countingGames(pairings: readonly Game[], settings: Settings) {
  const recorded = pairings
    .filter(isPlayed)
    .sort((a, b) => compareTexts(a.createdAt, b.createdAt) || compareTexts(a.id, b.id))
  const { maxGames = Number.POSITIVE_INFINITY, maxGamesPerOpponent = Number.POSITIVE_INFINITY } = settings
  const tally = new Map<string, number>()
  const played = (key: string) => tally.get(key) ?? 0
  const counts = new Set<string>()
  const counted = recorded.filter((game) => {
    const { id, p1, p2 } = game
    const pair = p1 < p2 ? sideKey(p1, p2) : sideKey(p2, p1)
    if (!inSeason(game, settings) || played(pair) >= maxGamesPerOpponent) return false
    const sides = [p1, p2].filter((player) => played(player) < maxGames)
    for (const player of sides) {
      counts.add(sideKey(id, player))
      tally.set(player, played(player) + 1)
    }
    if (sides.length) tally.set(pair, played(pair) + 1)
    return sides.length > 0
  })
  return { counts, counted, recorded }
}

// ---- Standings ----

export interface LeagueStanding {
  playerId: string
  /** Number of games that count; `recorded` is the number of all games. */
  played: number
  recorded: number
  wins: number
  draws: number
  losses: number
  points: number
  /** Points that the organizer added or deducted; already included in `points`. */
  adjusted: number
  vp: number
  winRate: number
  /** Whether the player has played enough games for a place in the standings. */
  ranked: boolean
  /** Opponents of the games that count, one entry per game. */
  opponents: string[]
}

const newRow = (playerId: string): LeagueStanding => ({
  playerId,
  played: 0,
  recorded: 0,
  wins: 0,
  draws: 0,
  losses: 0,
  points: 0,
  adjusted: 0,
  vp: 0,
  winRate: 0,
  ranked: true,
  opponents: [],
})

function noteGame(row: LeagueStanding, game: PlayedPairing<Game>, settings: LeagueSettings): void {
  const seat = row.playerId === game.p1 ? 'p1' : 'p2'
  row.played += 1
  row.opponents.push(seat === 'p1' ? game.p2 : game.p1)
  row.vp += (seat === 'p1' ? game.p1Score : game.p2Score) ?? 0
  const outcome = resultForSeat(seat, game.result)
  row[COUNT_FIELD_OF_RESULT[outcome]] += 1
  row.points += settings[`${outcome}Points`]
}

const winRateOf = ({ played, wins, draws }: LeagueStanding): number =>
  played ? Math.round(((wins + draws / 2) / played) * 1000) / 1000 : 0

export function computeLeagueStandings(
  players: readonly Pick<EventPlayer, 'id'>[],
  pairings: readonly Game[],
  given: Settings | undefined,
  adjustments: readonly Pick<EventAdjustment, 'playerId' | 'points'>[] = [],
): LeagueStanding[] {
  const settings = leagueConfig(given)
  const isLadder = settings.ranking === 'ladder'
  const { counts, counted, recorded } = countingGames(pairings, settings)
  const rows = new Map(players.map(({ id }) => [id, newRow(id)]))
  const sidesOf = ({ p1, p2 }: PlayedPairing<Game>) =>
    [rows.get(p1), rows.get(p2)].filter((row) => row !== undefined)
  for (const game of recorded) for (const row of sidesOf(game)) row.recorded += 1
  for (const game of counted)
    for (const row of sidesOf(game))
      if (counts.has(sideKey(game.id, row.playerId))) noteGame(row, game, settings)
  for (const { playerId, points } of isLadder ? [] : adjustments) {
    const row = rows.get(playerId)
    if (!row || !Number.isFinite(points)) continue
    row.adjusted += points
    row.points += points
  }
  const { minGames = 0 } = settings
  const place = (a: LeagueStanding, b: LeagueStanding): number =>
    isLadder ? b.winRate - a.winRate || b.played - a.played : b.points - a.points || b.winRate - a.winRate
  return [...rows.values()]
    .map((row) => ({ ...row, winRate: winRateOf(row), ranked: row.played >= minGames }))
    .sort(
      (a, b) =>
        Number(b.ranked) - Number(a.ranked) ||
        place(a, b) ||
        b.vp - a.vp ||
        compareTexts(a.playerId, b.playerId),
    )
}

// ---- Points limits by week ----

/** The escalation step that applies on a day, and its points limit. Before the season, this is the first step. */
export function escalationAt(
  { seasonStart, escalation: steps = [] }: Settings,
  day: string,
): { index: number; points: number } | null {
  if (!seasonStart || !steps.length) return null
  const passed = dayIndex(day) - dayIndex(seasonStart)
  if (!Number.isFinite(passed)) return null
  let end = 0
  const current = steps.slice(0, -1).findIndex(({ weeks }) => {
    end += 7 * Math.max(0, weeks)
    return end > passed
  })
  const index = current < 0 ? steps.length - 1 : current
  return { index, points: steps[index]!.points }
}

export const leaguePointsOn = ({ league, pointsLimit }: Pick<Event, 'league' | 'pointsLimit'>, day: string) =>
  escalationAt(league ?? {}, day)?.points ?? pointsLimit

export function escalationSummary(steps: readonly EscalationStep[]): string {
  const texts = steps.map(({ points, weeks }, at) =>
    at === steps.length - 1
      ? tr('{points} pts', { points })
      : trn(weeks, '{points} pts for {n} week', '{points} pts for {n} weeks', { points }),
  )
  return texts.map((step, at) => (at ? tr('then {step}', { step }) : step)).join(', ')
}

const isWithin = (value: number, { from, to }: { from: number; to: number }): boolean =>
  Number.isInteger(value) && value >= from && value <= to

export function escalationProblem({
  seasonStart,
  escalation: steps = [],
}: Settings): 'start' | 'range' | null {
  if (!steps.length) return null
  if (!seasonStart) return 'start'
  const sound = steps.every(
    ({ points, weeks }, at) =>
      isWithin(points, ESCALATION_POINTS) && (at === steps.length - 1 || isWithin(weeks, ESCALATION_WEEKS)),
  )
  return sound ? null : 'range'
}

const dayOrEllipsis = (day?: string) => (day ? prettyDate(day) : '…')

/** The rules of a league in one line. */
export function leagueSummary(settings: LeagueSettings): string {
  const { winPoints, drawPoints, lossPoints, seasonStart, seasonEnd, escalation } = settings
  const { maxGames, maxGamesPerOpponent, minGames } = settings
  const parts = [
    tr('{win}/{draw}/{loss} W/D/L', { win: winPoints, draw: drawPoints, loss: lossPoints }),
    (seasonStart || seasonEnd) &&
      tr('{v} to {v2}', { v: dayOrEllipsis(seasonStart), v2: dayOrEllipsis(seasonEnd) }),
    seasonStart && escalation?.length && escalationSummary(escalation),
    maxGames && tr('first {maxGames} games count', { maxGames }),
    maxGamesPerOpponent && tr('max {maxGamesPerOpponent} vs an opponent', { maxGamesPerOpponent }),
    minGames && tr('{minGames} to qualify', { minGames }),
    settings.ranking === 'ladder' ? tr('ladder') : tr('points table'),
    settings.lockLists && tr('lists locked'),
  ]
  return parts.filter(Boolean).join(' · ')
}

// ---- Adjustments ----

export function adjustmentProblem(points: number, reason: string): 'points' | 'reason' | null {
  if (points === 0 || !isWithin(points, ADJUSTMENT_POINTS)) return 'points'
  return isWithin(reason.trim().length, ADJUSTMENT_REASON) ? null : 'reason'
}

export const signedPoints = (points: number): string => (points > 0 ? `+${points}` : String(points))

interface Dated {
  id: string
  createdAt?: string
}

const newestFirst = <T extends Dated>(rows: readonly T[]): T[] =>
  [...rows].sort((a, b) => compareTexts(b.createdAt, a.createdAt) || compareTexts(b.id, a.id))

export const adjustmentsNewestFirst = (adjustments: readonly EventAdjustment[]): EventAdjustment[] =>
  newestFirst(adjustments)

// ---- The organizer's rounds and the players' games ----

export const isOrganizerRow = ({ stage }: Pick<Pairing, 'stage'>): boolean => stage !== undefined

export const organizerRounds = <T extends Pick<Pairing, 'stage'>>(pairings: readonly T[]): T[] =>
  pairings.filter(isOrganizerRow)

export const loggedGames = <T extends Pick<Pairing, 'stage'>>(pairings: readonly T[]): T[] =>
  pairings.filter((pairing) => !isOrganizerRow(pairing))

/** Highest first. */
export const roundNumbersOf = (pairings: readonly Pick<Pairing, 'round'>[]): number[] =>
  [...new Set(pairings.map(({ round }) => round))].sort((a, b) => b - a)

type Row = Pick<Pairing, 'round' | 'stage' | 'p1' | 'p2'>

export const organizerRoundNumbers = (pairings: readonly Row[]): number[] =>
  roundNumbersOf(organizerRounds(pairings))

export const nextOrganizerRound = (pairings: readonly Row[]): number =>
  (organizerRoundNumbers(pairings)[0] ?? 0) + 1

export const gamesNewestFirst = (pairings: readonly Pairing[]): Pairing[] =>
  newestFirst(loggedGames(pairings))

const plays = ({ p1, p2 }: Pick<Pairing, 'p1' | 'p2'>, player: string): boolean =>
  p1 === player || p2 === player

const hasOpponentIn = (row: Row, player: string): boolean => row.p2 !== null && plays(row, player)

/** The player's unfinished game, from the latest round if there are several. Byes of earlier rounds are ignored. */
export function currentGameFor<T extends Row & Pick<Pairing, 'status'>>(
  mode: Event['pairing'],
  pairings: readonly T[],
  player: string,
): T | undefined {
  const rows = mode === 'open' ? organizerRounds(pairings) : pairings
  const [latest] = roundNumbersOf(rows)
  const open = rows.filter(
    ({ status, p1, p2, round }) =>
      status !== 'complete' && plays({ p1, p2 }, player) && (p2 !== null || round === latest),
  )
  return open.reduce<T | undefined>((top, each) => (top && top.round >= each.round ? top : each), undefined)
}

/** Whether the player has no opponent in the latest round: they weren't paired, or have a bye. */
export function sitsOutLatestRound(pairings: readonly Row[], player: string): boolean {
  const rounds = organizerRounds(pairings)
  const latest = organizerRoundNumbers(pairings)[0]
  return latest !== undefined && !rounds.some((row) => row.round === latest && hasOpponentIn(row, player))
}

export interface UnplayedRound {
  /** Id of the pairing. */
  id: string
  round: number
  opponentId: string
}

/** Whether the game still takes a result from the player: they haven't reported one, or the reports disagree. */
export const awaitsResult = (pairing: Pairing, player: string): boolean => {
  const own = pairing.p1 === player ? pairing.p1Report : pairing.p2Report
  return hasOpponentIn(pairing, player) && !pairing.organizerRuled && (!own || pairing.disputed)
}

/**
 * The player's unreported games in the organizer's rounds, newest first. Disputed games are left out, since they have
 * been played.
 */
export const unplayedRoundsOf = (pairings: readonly Pairing[], player: string): UnplayedRound[] =>
  organizerRounds(pairings)
    .filter((pairing) => hasOpponentIn(pairing, player) && !pairing.result && !pairing.disputed)
    .sort((a, b) => b.round - a.round)
    .map(({ id, round, p1, p2 }) => ({ id, round, opponentId: p1 === player ? p2! : p1 }))

/** Links a battle to the opponent in its event. */
export interface EventOpponent {
  eventOpponentId?: string
  eventPairingId?: string
}

/** Selects an opponent, together with the newest round still to be played against them. */
export const pickEventOpponent = (
  opponentId: string | undefined,
  unplayed: readonly UnplayedRound[],
): EventOpponent => ({
  eventOpponentId: opponentId,
  eventPairingId: opponentId ? unplayed.find((round) => round.opponentId === opponentId)?.id : undefined,
})

// ---- A round of a league ----

type Entrant = Pick<EventPlayer, 'id' | 'dropped' | 'joinedAt'>
type RoundRow = Row & Pick<Pairing, 'createdAt'>

export const parseServiceTime = (time: string | undefined): number => (time ? when(time) : Number.NaN)

/** How many rounds each active player has sat out since joining. */
export function sitOutCounts(
  players: readonly Entrant[],
  pairings: readonly RoundRow[],
): Map<string, number> {
  const rounds = [...groupBy(organizerRounds(pairings), ({ round }) => round).values()].map((rows) => ({
    start: Math.min(
      ...rows.map(({ createdAt }) => parseServiceTime(createdAt)).filter((time) => !Number.isNaN(time)),
    ),
    playing: new Set(rows.flatMap(({ p1, p2 }) => (p2 === null ? [] : [p1, p2]))),
  }))
  return new Map(
    players
      .filter(({ dropped }) => !dropped)
      .map(({ id, joinedAt }) => {
        // If either time is unknown, assume that the player had joined before the round.
        const there = (start: number) => !(parseServiceTime(joinedAt) > start)
        return [id, rounds.filter(({ start, playing }) => there(start) && !playing.has(id)).length]
      }),
  )
}

export interface LeagueRoundPlan {
  pairs: ProposedPairing[]
  sitsOut?: string
  rematch: boolean
}

const MOST_CANDIDATES = 12

/**
 * Pairs the next round of a league. If a player has to sit out, it is one of those who have done so least often.
 * Rematches are avoided if possible.
 */
export function pairLeagueRound(
  players: readonly Entrant[],
  pairings: readonly RoundRow[],
  random: () => number = Math.random,
): LeagueRoundPlan {
  const active = players.filter(({ dropped }) => !dropped).map(({ id }) => id)
  if (active.length < 2) return { pairs: [], rematch: false }
  const order = shuffle(active, random)
  const played = playedSet(pairings)
  const plan = (sitsOut?: string): LeagueRoundPlan => {
    const matching = matchAvoidingRematches(
      order.filter((id) => id !== sitsOut),
      played,
    )
    const rematch = Boolean(matching.rematchIds?.size)
    return { pairs: proposedPairings(matching), ...(sitsOut !== undefined && { sitsOut }), rematch }
  }
  if (order.length % 2 === 0) return plan()
  const counts = sitOutCounts(players, pairings)
  const least = Math.min(...counts.values())
  const candidates = order.filter((id) => counts.get(id) === least).slice(0, MOST_CANDIDATES)
  let first: LeagueRoundPlan | undefined
  for (const candidate of candidates) {
    const next = plan(candidate)
    if (!next.rematch) return next
    first ??= next
  }
  return first!
}
