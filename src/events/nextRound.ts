import { shuffle } from '@/basics/shuffle'
import { bracketOf, championOf, isCutGame } from './champion'
import { teamFormatFor } from './kinds'
import { nextOrganizerRound, pairLeagueRound, roundNumbersOf } from './league'
import type { Event, EventBundle, Pairing } from './records'
import {
  computeStandings,
  type ProposedPairing,
  pairNextCutRound,
  pairSwissRound,
  seedCutPairings,
} from './swiss'
import { pairTeamRound, teamRosters } from './teams'

/** The next round of an event, paired according to the event's kind. */
export interface RoundPlan {
  round: number
  /** Teams meet instead of players. */
  teams?: true
  /** Tables for each match between teams: one in doubles, otherwise one for each player of a team. */
  tables?: number
  stage: NonNullable<Pairing['stage']>
  pairs: ProposedPairing[]
  /** The player who sits out a league round. Not a bye, which would count as a game. */
  sitsOut?: string
  /** Whether chance plays a part, so that drawing again may give other pairs. */
  drawn: boolean
}

const after = (contests: readonly { round: number }[]): number =>
  Math.max(0, ...contests.map(({ round }) => round)) + 1

/** Whether a cut with the best players can still be started. */
export const canStartCut = ({ kind, pairing }: Event, pairings: readonly Pairing[]): boolean =>
  pairing === 'swiss' && teamFormatFor(kind) === 'none' && pairings.length > 0 && !pairings.some(isCutGame)

/** Rounds planned before the cut; 0 if the number is open or depends on the number of players. */
export const plannedRounds = ({ pairing, rounds }: Event, pairings: readonly Pairing[]): number =>
  pairing === 'swiss' && !pairings.some(isCutGame) ? rounds : 0

/** Everything that a draw depends on, as a key: once it changes, the plan is out of date. */
export const roundPlanInputsKey = ({ players, pairings, teams, matches }: EventBundle): string =>
  JSON.stringify([
    players.map(({ id, dropped, teamId }) => [id, dropped, teamId]),
    pairings.map(({ id, result, p1Score, p2Score }) => [id, result, p1Score, p2Score]),
    teams.map(({ id, dropped }) => [id, dropped]),
    matches.map(({ id, result, t1Score, t2Score }) => [id, result, t1Score, t2Score]),
  ])

/**
 * Plans the next round. `cutSize` starts the cut with that many of the best players. The plan has no pairs if there is
 * nothing to play yet, or nothing left.
 */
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
    // Leave out teams whose players have all left, but not those that have no players yet.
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
export function nextRoundObstacle(
  event: Event,
  { pairings, matches }: EventBundle,
): 'champion' | 'unfinished' | 'disputed' | undefined {
  const cut = bracketOf(event, pairings)
  if (!cut.length) {
    // League pairings don't depend on results, so a dispute doesn't hold them up.
    const followed = event.pairing === 'open' ? [] : [...matches, ...pairings]
    return followed.some(({ disputed }) => disputed) ? 'disputed' : undefined
  }
  if (championOf(pairings, event.pairing === 'elimination')) return 'champion'
  const [latest] = roundNumbersOf(cut)
  const open = cut.filter(
    ({ round, p2, result }) => round === latest && p2 !== null && result !== 'p1' && result !== 'p2',
  )
  return open.length ? 'unfinished' : undefined
}
