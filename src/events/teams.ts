import { COUNT_FIELD_OF_RESULT, type GameResult } from '@/basics/gameResult'
import { groupBy } from '@/basics/grouping'
import { within } from '@/basics/readers'
import { tr, trn } from '@/i18n/tr'
import type { EventPlayer, EventTeam, Pairing, SeatResult, TeamMatch } from './records'
import { isPlayed, resultForSeat, seatResultFromScores } from './seatResult'
import { type ProposedPairing, pairSimilarResults, playedSet } from './swiss'

// Events in which teams or pairs meet: scoring of matches, standings, the next round, and checks of a team's line-up.

export const MIN_TEAM_SIZE = 3
export const MAX_TEAM_SIZE = 8

const POINTS_BY_RESULT: Readonly<Record<GameResult, number>> = { win: 3, draw: 2, loss: 1 }

/** Team points for both teams, by the result of their match. */
export const TEAM_POINTS: Readonly<Record<SeatResult, readonly [number, number]>> = {
  p1: [POINTS_BY_RESULT.win, POINTS_BY_RESULT.loss],
  p2: [POINTS_BY_RESULT.loss, POINTS_BY_RESULT.win],
  draw: [POINTS_BY_RESULT.draw, POINTS_BY_RESULT.draw],
}

/** The lead in battle points that a team needs to win a match, by team size. */
const TEAM_WIN_MARGIN = new Map([
  [3, 4],
  [4, 6],
  [5, 6],
  [6, 8],
  [7, 10],
  [8, 12],
])

// ---- A match ----

const EVEN_BATTLE_POINTS = 10
const MOST_BATTLE_POINTS = 20
const SCORE_STEP = 5

/** Converts the scores of a game to battle points: 20 in total, shared between the two players. */
export function battlePoints(own: number, other: number): { mine: number; theirs: number } {
  const lead = Math.trunc(own) - Math.trunc(other)
  const steps = Math.max(0, Math.ceil((Math.abs(lead) - SCORE_STEP) / SCORE_STEP))
  const leader = Math.min(MOST_BATTLE_POINTS, EVEN_BATTLE_POINTS + steps)
  return lead >= 0
    ? { mine: leader, theirs: MOST_BATTLE_POINTS - leader }
    : { mine: MOST_BATTLE_POINTS - leader, theirs: leader }
}

type Game = Pick<Pairing, 'p1' | 'p2' | 'p1Score' | 'p2Score' | 'result' | 'matchId'>

/** The team's captain, unless they have dropped out or left the team. */
export const captainOf = (
  team: EventTeam | undefined,
  players: readonly EventPlayer[],
): EventPlayer | undefined =>
  players.find(({ id, teamId, dropped }) => id === team?.captainId && teamId === team.id && !dropped)

const pointsOf = ({ p1Score = 0, p2Score = 0 }: Game) => battlePoints(p1Score, p2Score)

/** Battle points that the members have won for their team. */
export function teamBattlePoints(pairings: readonly Game[], members: ReadonlySet<string>): number {
  return pairings.filter(isPlayed).reduce((total, game) => {
    const { mine, theirs } = pointsOf(game)
    if (members.has(game.p1)) return total + mine
    return members.has(game.p2) ? total + theirs : total
  }, 0)
}

export const teamWinMargin = (size: number): number =>
  TEAM_WIN_MARGIN.get(within(Math.round(size), MIN_TEAM_SIZE, MAX_TEAM_SIZE)) ?? 6

export function teamMatchOutcome(
  first: number,
  second: number,
  size: number,
): Required<Pick<TeamMatch, 'result' | 't1Tp' | 't2Tp'>> {
  const result = seatResultFromScores(first, second, teamWinMargin(size))
  const [t1Tp, t2Tp] = TEAM_POINTS[result]
  return { result, t1Tp, t2Tp }
}

type Match = Pick<
  TeamMatch,
  'id' | 'round' | 't1' | 't2' | 't1Score' | 't2Score' | 't1Tp' | 't2Tp' | 'result' | 'tableNo'
>

/** The most battle points that a team can win in a match. */
export const MOST_MATCH_POINTS = MAX_TEAM_SIZE * MOST_BATTLE_POINTS

/** The match that a team still has to play, else its last one. A bye is over once the team has a later match. */
export function currentMatchOf<T extends Pick<TeamMatch, 'round' | 't1' | 't2' | 'status'>>(
  matches: readonly T[],
  team: string,
): T | undefined {
  const own = matches.filter(({ t1, t2 }) => t1 === team || t2 === team).sort((a, b) => b.round - a.round)
  return own.find(({ status, t2 }, at) => status !== 'complete' && (t2 !== null || at === 0)) ?? own[0]
}

/** The match as if it were a game between two entries. */
export const teamBout = ({ round, t1, t2, t1Score, t2Score, result, tableNo }: Match) => ({
  round,
  p1: t1,
  p2: t2,
  p1Score: t1Score,
  p2Score: t2Score,
  result,
  tableNo,
})

// ---- Standings ----

/** The ids of each team's entries. */
export type TeamRosters = ReadonlyMap<string, readonly string[]>

export const teamRosters = (players: readonly Pick<EventPlayer, 'id' | 'teamId'>[]): TeamRosters =>
  new Map(
    [...groupBy(players, ({ teamId }) => teamId)].map(([team, members]) => [
      team,
      members.map(({ id }) => id),
    ]),
  )

export interface TeamStanding {
  teamId: string
  /** Number of matches; a bye counts as one that was won. */
  played: number
  wins: number
  draws: number
  losses: number
  teamPoints: number
  /** Games that the members have won. */
  individualWins: number
  battlePoints: number
  hadBye: boolean
  opponents: string[]
}

const newRow = (teamId: string): TeamStanding => ({
  teamId,
  played: 0,
  wins: 0,
  draws: 0,
  losses: 0,
  teamPoints: 0,
  individualWins: 0,
  battlePoints: 0,
  hadBye: false,
  opponents: [],
})

function note(row: TeamStanding, outcome: GameResult, points = POINTS_BY_RESULT[outcome]): void {
  row.played += 1
  row[COUNT_FIELD_OF_RESULT[outcome]] += 1
  row.teamPoints += points
}

type Team = Pick<EventTeam, 'id' | 'dropped'>

/**
 * Returns the standings, best team first. A score entered for a match itself gives its battle points until all its
 * games have results.
 * `ofPairs`: for doubles, whose match scores have to be converted into battle points.
 */
export function computeTeamStandings(
  teams: readonly Team[],
  matches: readonly Match[],
  pairings: readonly Game[],
  rosters: TeamRosters,
  ofPairs = false,
): TeamStanding[] {
  const rows = new Map(teams.map(({ id }) => [id, newRow(id)]))
  const gamesOf = groupBy(pairings, ({ matchId }) => matchId)
  const matchOf = new Map<string | undefined, Match>(matches.map((match) => [match.id, match]))
  const byScore = new Set<string | undefined>()
  for (const { id, t1, t2, result, t1Tp, t2Tp, t1Score, t2Score } of matches) {
    const first = rows.get(t1)
    if (!first) continue
    if (t2 === null) {
      note(first, 'win')
      first.hadBye = true
      continue
    }
    const second = rows.get(t2)
    if (!second || !result) continue
    first.opponents.push(t2)
    second.opponents.push(t1)
    note(first, resultForSeat('p1', result), t1Tp)
    note(second, resultForSeat('p2', result), t2Tp)
    if (gamesOf.get(id)?.every(isPlayed) || t1Score === undefined || t2Score === undefined) continue
    byScore.add(id)
    const { mine, theirs } = ofPairs ? battlePoints(t1Score, t2Score) : { mine: t1Score, theirs: t2Score }
    first.battlePoints += mine
    second.battlePoints += theirs
  }
  const teamOf = new Map([...rosters].flatMap(([team, members]) => members.map((id) => [id, team])))
  // A game counts for the team that it was played for, even if the player has changed teams since.
  const rowOf = ({ matchId }: Game, side: 't1' | 't2', player: string) =>
    rows.get(matchOf.get(matchId)?.[side] ?? teamOf.get(player) ?? '')
  for (const game of pairings.filter(isPlayed)) {
    const { mine, theirs } = byScore.has(game.matchId) ? { mine: 0, theirs: 0 } : pointsOf(game)
    const sides = [
      { row: rowOf(game, 't1', game.p1), points: mine, won: game.result === 'p1' },
      { row: rowOf(game, 't2', game.p2), points: theirs, won: game.result === 'p2' },
    ]
    for (const { row, points, won } of sides) {
      if (!row) continue
      row.battlePoints += points
      if (won) row.individualWins += 1
    }
  }
  return [...rows.values()].sort(
    (a, b) =>
      b.teamPoints - a.teamPoints ||
      b.individualWins - a.individualWins ||
      b.battlePoints - a.battlePoints ||
      a.teamId.localeCompare(b.teamId),
  )
}

/** Pairs teams with similar results. The bye comes last. */
export function pairTeamRound(
  teams: readonly Team[],
  matches: readonly Match[],
  pairings: readonly Game[],
  rosters: TeamRosters,
  random: () => number = Math.random,
): ProposedPairing[] {
  const standings = computeTeamStandings(teams, matches, pairings, rosters)
  const rows = new Map(standings.map((row) => [row.teamId, row]))
  const seedingOf = (id: string) => {
    const { teamPoints: points, individualWins: rank, hadBye } = rows.get(id)!
    return { points, rank, hadBye }
  }
  const input = {
    active: teams.filter(({ dropped }) => !dropped).map(({ id }) => id),
    seedingOf: matches.some(({ t2, result }) => t2 === null || result) ? seedingOf : undefined,
    better: (a: number, b: number) => b - a,
    random,
  }
  return pairSimilarResults(input, playedSet(matches.map(teamBout)))
}

// ---- Line-ups ----

const LAST_SEAT = 99

export const bySeat = (a: Seated, b: Seated): number =>
  (a.seat ?? LAST_SEAT) - (b.seat ?? LAST_SEAT) || a.name.localeCompare(b.name)
type Seated = Pick<EventPlayer, 'name' | 'seat'>

/** The most members that may share a disposition, such as 2 for 5 members and 4 dispositions. */
export const maxPerDisposition = (members: number, dispositions: number): number =>
  Math.max(1, Math.ceil(Math.max(0, members) / Math.max(1, dispositions)))
export const minPerDisposition = (members: number, dispositions: number): number =>
  Math.floor(Math.max(0, members) / Math.max(1, dispositions))

export interface MusterIssue {
  level: 'error' | 'warning'
  message: string
}

type Member = Pick<EventPlayer, 'name' | 'factionId' | 'disposition'>

export function validateTeamMuster(
  members: readonly Member[],
  dispositions: readonly string[],
): MusterIssue[] {
  const issues: MusterIssue[] = []
  const note = (level: MusterIssue['level'], message: string) => issues.push({ level, message })
  if (members.length < MIN_TEAM_SIZE)
    note('error', tr('A team needs at least {MIN_TEAM_SIZE} players.', { MIN_TEAM_SIZE }))
  if (members.length > MAX_TEAM_SIZE)
    note('error', tr('A team can have at most {MAX_TEAM_SIZE} players.', { MAX_TEAM_SIZE }))

  const taken = groupBy(members, ({ disposition }) => disposition || undefined)
  const cap = maxPerDisposition(members.length, dispositions.length)
  for (const [d, { length: num }] of taken)
    if (num > cap)
      note('error', tr('{num} players share the {d} disposition. At most {cap} may.', { num, d, cap }))
  const least = minPerDisposition(members.length, dispositions.length)
  if (members.every(({ disposition }) => disposition))
    for (const d of dispositions)
      if ((taken.get(d)?.length ?? 0) < least)
        note(
          'error',
          trn(
            least,
            '{d} must be taken by at least {n} player.',
            '{d} must be taken by at least {n} players.',
            { d },
          ),
        )

  for (const [faction, alike] of groupBy(members, ({ factionId }) => factionId || undefined))
    if (alike.length > 1)
      note(
        'warning',
        tr(
          '{join} share {faction}. Only one member may use a given faction keyword unless an ally rule changes it.',
          { join: alike.map(({ name }) => name).join(tr(' and ')), faction },
        ),
      )
  return issues
}
