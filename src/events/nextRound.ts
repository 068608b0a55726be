import { shuffle } from '@/basics/shuffle'
import { bracketOf, championOf, isCut } from './champion'
import { teamFormatFor } from './kinds'
import { nextOrganizerRound, pairLeagueRound, roundNumbers } from './league'
import type { Event, EventBundle, Pairing } from './records'
import {
  computeStandings,
  type ProposedPairing,
  pairNextCutRound,
  pairSwissRound,
  seedCutPairings,
} from './swiss'
import { pairTeamRound, teamRosters } from './teams'

/** The next round of an event, as its kind pairs it. */
export interface RoundPlan {
  round: number
  /** Teams meet instead of players. */
  teams?: true
  /** Of each match: one for each player of a team, while pairs share one. */
  tables?: number
  stage: NonNullable<Pairing['stage']>
  pairs: ProposedPairing[]
  /** In a league; a bye would count as a game there. */
  sitsOut?: string
  /** Another draw may pair others. */
  drawn: boolean
}

const after = (contests: readonly { round: number }[]): number =>
  Math.max(0, ...contests.map(({ round }) => round)) + 1

/** Whether the best can still be sent into a cut. */
export const canStartCut = ({ kind, pairing }: Event, pairings: readonly Pairing[]): boolean =>
  pairing === 'swiss' && teamFormatFor(kind) === 'none' && pairings.length > 0 && !pairings.some(isCut)

/** How many rounds were planned before a cut; 0 where their number is open, or follows from the players. */
export const plannedRounds = ({ pairing, rounds }: Event, pairings: readonly Pairing[]): number =>
  pairing === 'swiss' && !pairings.some(isCut) ? rounds : 0

/** What a draw follows from: once it reads otherwise, the plan is out of date. */
export const drawnFrom = ({ players, pairings, teams, matches }: EventBundle): string =>
  JSON.stringify([
    players.map(({ id, dropped, teamId }) => [id, dropped, teamId]),
    pairings.map(({ id, result, p1Score, p2Score }) => [id, result, p1Score, p2Score]),
    teams.map(({ id, dropped }) => [id, dropped]),
    matches.map(({ id, result, t1Score, t2Score }) => [id, result, t1Score, t2Score]),
  ])

/** `cutSize` begins the cut with as many of the best. Without pairs there is nothing to play yet, or no more. */
export function planRound(
  event: Event,
  { players, pairings, teams, matches }: EventBundle,
  cutSize?: number,
  random: () => number = Math.random,
): RoundPlan {
  const format = teamFormatFor(event.kind)
  if (format !== 'none') {
    const members = teamRosters(players)
    const present = teamRosters(players.filter(({ dropped }) => !dropped))
    // One that was only named may play; for one whose players have all left nobody does.
    const playing = teams.map((team) =>
      members.has(team.id) && !present.has(team.id) ? { ...team, dropped: true } : team,
    )
    return {
      round: after(matches),
      teams: true,
      tables: format === 'doubles' ? 1 : Math.max(1, ...[...present.values()].map(({ length }) => length)),
      stage: 'swiss',
      pairs: pairTeamRound(playing, matches, pairings, members, random),
      drawn: true,
    }
  }
  if (event.pairing === 'open') {
    const { pairs, sitsOut } = pairLeagueRound(players, pairings, random)
    return { round: nextOrganizerRound(pairings), stage: 'swiss', pairs, sitsOut, drawn: true }
  }
  const round = after(pairings)
  const active = players.filter(({ dropped }) => !dropped).map(({ id }) => id)
  const hasLeft = (id: string) => !active.includes(id)
  const cut = bracketOf(event, pairings)
  if (cut.length) return { round, stage: 'cut', pairs: pairNextCutRound(cut, hasLeft), drawn: false }
  if (event.pairing === 'elimination')
    return { round, stage: 'cut', pairs: seedCutPairings(shuffle(active, random)), drawn: true }
  if (cutSize) {
    const table = computeStandings(players, pairings).map(({ playerId }) => playerId)
    const best = table.filter((id) => active.includes(id))
    return { round, stage: 'cut', pairs: seedCutPairings(best, cutSize), drawn: false }
  }
  return { round, stage: 'swiss', pairs: pairSwissRound(players, pairings, random), drawn: true }
}

/** Why no further round can be paired now. */
export function roundObstacle(
  event: Event,
  { pairings, matches }: EventBundle,
): 'champion' | 'unfinished' | 'disputed' | undefined {
  const cut = bracketOf(event, pairings)
  if (!cut.length) {
    // Who meets whom in a league doesn't follow from its results.
    const followed = event.pairing === 'open' ? [] : [...matches, ...pairings]
    return followed.some(({ disputed }) => disputed) ? 'disputed' : undefined
  }
  if (championOf(pairings, event.pairing === 'elimination')) return 'champion'
  const [latest] = roundNumbers(cut)
  const open = cut.filter(
    ({ round, p2, result }) => round === latest && p2 !== null && result !== 'p1' && result !== 'p2',
  )
  return open.length ? 'unfinished' : undefined
}
