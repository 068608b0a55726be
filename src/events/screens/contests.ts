import { isOrganizerRow } from '@/events/league'
import type { EventBundle, Pairing, SeatResult, TeamMatch } from '@/events/records'
import { teamBattlePoints } from '@/events/teams'

/** A game or a match between teams, in the form in which its result is entered. */
export interface Contest {
  id: string
  round: number
  tableNo?: number
  /** Ids of entries or teams; a bye has no `second`. */
  first: string
  second: string | null
  scores?: [number, number]
  result?: SeatResult
  disputed: boolean
  /** What each side has reported, by seat. */
  reports: ([number, number] | undefined)[]
  /** Set if this is a match between teams. */
  match?: TeamMatch
  /** Whether this is a game within a match between teams. */
  inMatch: boolean
  /** Whether the players logged the game themselves, outside the rounds. */
  logged: boolean
}

const pair = (first: number | undefined, second: number | undefined): [number, number] | undefined =>
  first === undefined || second === undefined ? undefined : [first, second]

const contestOfGame = (game: Pairing): Contest => ({
  id: game.id,
  round: game.round,
  tableNo: game.tableNo,
  first: game.p1,
  second: game.p2,
  scores: pair(game.p1Score, game.p2Score),
  result: game.result,
  disputed: game.disputed,
  reports: [game.p1Report, game.p2Report].map((report) => report && [report.p1, report.p2]),
  inMatch: game.matchId !== undefined,
  logged: !isOrganizerRow(game),
})

/** If the match has no score of its own, its score comes from its games once all are played. */
export function contestOfTeamMatch(match: TeamMatch, pairings: readonly Pairing[]): Contest {
  const games = pairings.filter(({ matchId }) => matchId === match.id)
  const points = (seat: 'p1' | 'p2') =>
    teamBattlePoints(games, new Set(games.flatMap((game) => game[seat] ?? [])))
  const played = games.length > 0 && games.every(({ result }) => result)
  return {
    id: match.id,
    round: match.round,
    tableNo: match.tableNo,
    first: match.t1,
    second: match.t2,
    scores: pair(match.t1Score, match.t2Score) ?? (played ? [points('p1'), points('p2')] : undefined),
    result: match.result,
    disputed: match.disputed,
    reports: [match.t1Report, match.t2Report].map((report) => report && [report.t1, report.t2]),
    match,
    inMatch: false,
    logged: false,
  }
}

/** The matches between teams, and all games. */
export const contestsOf = ({ matches, pairings }: EventBundle): Contest[] => [
  ...matches.map((match) => contestOfTeamMatch(match, pairings)),
  ...pairings.map(contestOfGame),
]
