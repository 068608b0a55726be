/*
 * Plays random runs of organizer and player actions against a team event on a test server, and
 * checks that results and standings follow from what was reported. Moves that depend on stored
 * games read the event afresh, run an operation through the service and check how it was answered.
 * Accepted reports and rulings go into `said`, and contests that were taken back into `gone`, so
 * the test keeps its own record beside the server's. At the end, points are reckoned from that
 * record and compared with the stored rows and the computed table.
 */
import { expect, vi } from 'vitest'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import { planRound } from '../nextRound'
import type { EventPage, EventPlayer } from '../records'
import { seatResultFromScores } from '../seatResult'
import { computeTeamStandings, teamMatchOutcome, teamRosters } from '../teams'
import type { EventServiceResult } from './answers'
import { updatePlayer } from './entries'
import { eventPage } from './reads'
import { reportPairingResult, reportTeamMatch, updatePairing, updateTeamMatch } from './results'
import {
  assignPlayerToTeam,
  createRitualGames,
  createTeam,
  createTeamMatches,
  deleteMatchGames,
  deleteTeamMatches,
  updateTeam,
} from './rounds'
import {
  agreedResult,
  asPlayer,
  createRunningEvent,
  type GameReports,
  got,
  type Player,
  refused,
  type Scores,
  signUpPlayers,
} from './testing'

// Vitest hoists this call above the imports, so the factory loads `./testing` itself instead of
// relying on the import above.
vi.mock('@/backend/client', async () => (await import('./testing')).backendClientMock)

/**
 * The player objects stay empty until a `beforeAll` hook fills them in, so ids and clients can't
 * be read while the module loads. The host is kept apart and never plays.
 */
const { host, ...players } = signUpPlayers('host', 'ann', 'bob', 'eve', 'kim', 'lee', 'max')

/** A game, or a match between teams. */
interface Contest {
  id: string
  round: number
  /**
   * Entry ids for a game, team ids for a match. Index 0 is the side whose score is stored first.
   */
  sides: [string, string]
  /** The match that a game is part of. */
  match?: string
  isMatch: boolean
}

interface TeamEvent {
  id: string
  code: string
  teams: string[]
  /** Players by entry id. */
  players: Map<string, Player>
  /** Reports by the id of the game or the match. */
  said: Map<string, GameReports>
  /** Games and matches that were taken back. A phone that was offline may still report them. */
  gone: Contest[]
}

/**
 * Reads over a good connection, so after a request whose answer was lost it shows what the server
 * has really stored.
 */
const pageOf = async ({ code }: TeamEvent) => (await got(host, () => eventPage(code)))!
/**
 * Few possible scores make draws and matching reports from both sides likely enough to come up.
 */
const anyScores = (chance: RandomSource): Scores => [chance.below(6) * 10, chance.below(6) * 10]
/**
 * A team can end up with no members here, once they have all dropped out or moved away.
 */
const membersOf = ({ players }: EventPage, team: string): EventPlayer[] =>
  players.filter(({ teamId, dropped }) => teamId === team && !dropped)

/**
 * Byes are left out because they have no second side that could report. Games always have two
 * players, since `drawGames` pairs members off one to one.
 */
const contestsOf = ({ pairings, matches }: EventPage): Contest[] => [
  ...pairings.map(
    ({ id, round, p1, p2, matchId: match }): Contest => ({
      id,
      round,
      sides: [p1, p2!],
      match,
      isMatch: false,
    }),
  ),
  ...matches.flatMap(({ id, round, t1, t2 }): Contest[] =>
    t2 === null ? [] : [{ id, round, sides: [t1, t2], isMatch: true }],
  ),
]

const pairRound: CourseMove<TeamEvent> = async (teamEvent, chance) => {
  const page = await pageOf(teamEvent)
  const { round, pairs, tables } = planRound(page.event, page)
  if (!pairs.length) return
  const isHeard = !chance.oneIn(5)
  // Plans from the page read before the first attempt. A second call thus sends the same round
  // number again, like an organizer whose view is out of date.
  const store = () => createTeamMatches(teamEvent.id, round, planRound(page.event, page).pairs, { tables })
  // On a deaf line the server still gets the request, so the answer proves nothing and is ignored.
  // The count below shows whether the round was stored.
  await asPlayer(host, store, isHeard ? 'good' : 'deaf')
  // The same round can't be stored twice, whether by another organizer or again after a lost answer.
  if (!isHeard || chance.oneIn(5)) expect(await refused(host, store)).not.toBeNull()
  // Holds for a heard answer, a lost one and a refused repeat: the round is added exactly once,
  // byes included.
  expect((await pageOf(teamEvent)).matches).toHaveLength(page.matches.length + pairs.length)
  return `round ${round} is paired`
}

const drawGames: CourseMove<TeamEvent> = async (teamEvent, chance) => {
  const page = await pageOf(teamEvent)
  const matches = page.matches.filter(
    ({ id, t2 }) => t2 !== null && !page.pairings.some(({ matchId }) => matchId === id),
  )
  if (!matches.length) return
  const { id, round, t1, t2 } = chance.oneOf(matches)
  const others = membersOf(page, t2!)
  // The smaller team sets the number of games: three members against two give two games, and the
  // third member sits out.
  const games = membersOf(page, t1)
    .slice(0, others.length)
    .map((player, at) => ({
      t1Player: player.id,
      t2Player: others[at]!.id,
      role: 'main' as const,
      moduleIndex: 0,
      layout: 'A' as const,
    }))
  if (!games.length) return
  const draw = () => createRitualGames(teamEvent.id, id, round, games)
  // A refusal is no failure here and is only told in the returned text. Drawing the same games
  // again must be refused in either case.
  const refusal = await refused(host, draw)
  if (chance.oneIn(5)) expect(await refused(host, draw)).not.toBeNull()
  return `${games.length} games of round ${round} are drawn${refusal ? `: ${refusal}` : ''}`
}

const takeBack: CourseMove<TeamEvent> = async (teamEvent, chance) => {
  const { said, gone } = teamEvent
  const contests = contestsOf(await pageOf(teamEvent))
  const matches = contests.filter(({ isMatch }) => isMatch)
  if (!matches.length) return
  const { id, round } = chance.oneOf(matches)
  const isWhole = chance.oneIn(3)
  // Taking back a round covers its matches and their games. Taking back the games of one match
  // leaves the match itself, so only the games count as meant.
  const meant = contests.filter((contest) => (isWhole ? contest.round === round : contest.match === id))
  const refusal = await refused(host, () =>
    isWhole ? deleteTeamMatches(teamEvent.id, round) : deleteMatchGames(id),
  )
  // One report or ruling on anything meant is enough to keep all of it. If a round has two matches
  // and a single game was reported, the whole round has to stay.
  expect(refusal === null).toBe(!meant.some((contest) => said.has(contest.id)))
  if (!refusal) gone.push(...meant)
  return `the ${isWhole ? 'matches of' : 'games of a match in'} round ${round} ${refusal ? 'stay' : 'are taken back'}`
}

/**
 * A player reports a game or a whole match. A match is reported by the captain, or by any member if the captain has
 * left.
 */
const report: CourseMove<TeamEvent> = async (teamEvent, chance) => {
  const { players, said, gone } = teamEvent
  const page = await pageOf(teamEvent)
  const isGone = gone.length > 0 && chance.oneIn(8)
  const contests = isGone ? gone : contestsOf(page)
  if (!contests.length) return
  const { id, sides, isMatch } = chance.oneOf(contests)
  const at = chance.below(2)
  const members = membersOf(page, sides[at]!).map((member) => member.id)
  if (isMatch && !members.length) return
  // A game's sides are entry ids already, so the side is the speaker. For a match, a current
  // member of the team has to be picked.
  const speaker = isMatch ? chance.oneOf(members) : sides[at]!
  const captain = page.teams.find((team) => team.id === sides[at])?.captainId
  // Anyone in the team may speak if there is no captain, or if the captain has dropped out or
  // belongs to another team. `changeTeams` brings about such cases by naming captains at random.
  const isHeard = !isMatch || speaker === captain || !captain || !members.includes(captain)
  const scores = anyScores(chance)
  // The service takes the speaker's own score first, while `said` keeps the order of the sides.
  // With scores 30:10, the second side sends 10 as its own and 30 as the other's.
  const [mine, theirs] = at ? [scores[1], scores[0]] : scores
  const known = said.get(id) ?? {}
  const refusal = await refused(players.get(speaker)!, () =>
    (isMatch ? reportTeamMatch : reportPairingResult)(id, mine, theirs),
  )
  // Once the organizer has ruled, further reports must be refused, as must those on contests that
  // were taken back.
  expect(refusal === null).toBe(isHeard && !isGone && !known.ruling)
  // A new report replaces the earlier one of the same side and leaves the other side's alone.
  if (!refusal) said.set(id, { ...known, [at ? 'second' : 'first']: scores })
  return `side ${at + 1} of a ${isMatch ? 'match' : 'game'} reports ${scores.join(':')}${refusal ? ' in vain' : ''}`
}

const rule: CourseMove<TeamEvent> = async (teamEvent, chance) => {
  const contests = contestsOf(await pageOf(teamEvent))
  if (!contests.length) return
  const { id, isMatch } = chance.oneOf(contests)
  const [a, b] = anyScores(chance)
  if (isMatch) {
    const { result, t1Tp, t2Tp } = teamMatchOutcome(a, b, 3)
    const ruling = { t1Score: a, t2Score: b, t1Tp, t2Tp, result, status: 'complete' } as const
    // `got` throws on a refusal, so the organizer must be able to rule at any time, even over
    // reports or an earlier ruling.
    await got(host, () => updateTeamMatch(id, ruling))
  } else {
    const ruling = { p1Score: a, p2Score: b, result: seatResultFromScores(a, b), status: 'complete' } as const
    await got(host, () => updatePairing(id, ruling))
  }
  // The reports are kept beside the ruling, which `agreedResult` puts first. The entry also makes
  // `takeBack` expect a refusal from now on.
  teamEvent.said.set(id, { ...teamEvent.said.get(id), ruling: [a, b] })
  return `the organizer rules ${a}:${b}`
}

const changeTeams: CourseMove<TeamEvent> = async ({ teams, players }, chance) => {
  const entry = chance.oneOf([...players.keys()])
  const team = chance.oneOf(teams)
  // Entry and team are drawn independently, and a change may alter nothing, such as dropping a
  // player twice. Each must still succeed. None touches `said`, since results don't depend on who
  // is in a team now.
  const [told, change] = chance.oneOf<[string, () => Promise<EventServiceResult<unknown>>]>([
    ['a player drops out', () => updatePlayer(entry, { dropped: true })],
    ['a player comes back', () => updatePlayer(entry, { dropped: false })],
    ['a player is put into a team', () => assignPlayerToTeam(entry, team)],
    ['a player is taken out of their team', () => assignPlayerToTeam(entry, null)],
    ['a team gets a new captain', () => updateTeam(team, { captainId: entry })],
    ['a team drops out', () => updateTeam(team, { dropped: true })],
    ['a team comes back', () => updateTeam(team, { dropped: false })],
  ])
  await got(host, change)
  return told
}

const comeLate: CourseMove<TeamEvent> = async ({ id, teams }) => {
  // The new team has to be in `teams` so that other moves can pick it and the final reckoning has
  // a row for it.
  teams.push((await got(host, () => createTeam(id, 'Late'))).id)
  return 'a team joins late'
}

playRandomCourses<TeamEvent>('a team event’s standings follow from the reports and the rulings', {
  times: 6,
  length: 30,
  toFake: ['Date'],
  async begin() {
    // Six players are dealt out in turn to three teams, so each starts with two: the first and
    // fourth player share a team.
    const event = await createRunningEvent(host, { kind: 'teams', teams: 3 }, Object.values(players))
    return { ...event, players: event.entries, said: new Map(), gone: [] }
  },
  moves: [
    [3, pairRound],
    [4, drawGames],
    [1, takeBack],
    [10, report],
    [3, rule],
    [3, changeTeams],
    [1, comeLate],
  ],
  async end(teamEvent) {
    const { said, teams } = teamEvent
    const { players, matches, pairings, ...page } = await pageOf(teamEvent)
    const reckoned = new Map(teams.map((id) => [id, { teamPoints: 0, individualWins: 0 }]))
    for (const { id, t1, t2, t1Score, t2Score, result, disputed } of matches) {
      const first = reckoned.get(t1)!
      // A bye is worth as much as a win, and there are no reports to compare it with.
      if (t2 === null) {
        first.teamPoints += 3
        continue
      }
      const second = reckoned.get(t2)!
      // If both sides said 30:10, this gives 30, 10, 'p1' and false. If one said 30:10 and the
      // other 20:10, it gives no scores, no winner and true for disputed.
      const counts = agreedResult(said.get(id))
      expect([t1Score, t2Score, result, disputed]).toEqual(counts)
      const [, , won] = counts
      if (won) {
        // A decided match shares out four points, 3 and 1 or 2 and 2. An unreported or disputed
        // one has no winner and gives none.
        first.teamPoints += { p1: 3, draw: 2, p2: 1 }[won]
        second.teamPoints += { p1: 1, draw: 2, p2: 3 }[won]
      }
      // Games count for the teams of their match, even if the players have changed teams since.
      for (const game of pairings.filter(({ matchId }) => matchId === id)) {
        const counts = agreedResult(said.get(game.id))
        expect([game.p1Score, game.p2Score, game.result, game.disputed]).toEqual(counts)
        const [, , won] = counts
        // A drawn game adds no win to either team. Games count here even while the result of their
        // match is still open.
        if (won === 'p1') first.individualWins += 1
        if (won === 'p2') second.individualWins += 1
      }
    }
    const table = computeTeamStandings(page.teams, matches, pairings, teamRosters(players))
    for (const { teamId, ...row } of table) expect(row).toMatchObject(reckoned.get(teamId)!)
  },
})
