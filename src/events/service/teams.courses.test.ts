import { expect, vi } from 'vitest'
import { type Chance, type Move, playCourses } from '@/platform/testing/courses'
import { planRound } from '../nextRound'
import type { EventPage, EventPlayer } from '../records'
import { seatResult } from '../seatResult'
import { computeTeamStandings, teamMatchOutcome, teamRosters } from '../teams'
import { joinEvent, updatePlayer } from './entries'
import { eventPage } from './reads'
import { reportPairingResult, reportTeamMatch, updatePairing, updateTeamMatch } from './results'
import {
  assignPlayerToTeam,
  createRitualGames,
  createTeam,
  createTeamMatches,
  deleteMatchGames,
  deleteTeamMatches,
} from './rounds'
import { createEvent, updateEvent } from './running'
import { got, type Player, refused, type Said, type Scores, scoresAfter, startPlayers } from './testing'

vi.mock('@/backend/client', async () => (await import('./testing')).backendOfPlayers)

const { host, ...players } = startPlayers('host', 'ann', 'bob', 'eve', 'kim', 'lee', 'max')

interface TeamEvent {
  id: string
  code: string
  teams: string[]
  /** By their entries. */
  players: Map<string, Player>
  /** By the row of a game, or of a match. */
  said: Map<string, Said>
}

const pageOf = async ({ code }: TeamEvent) => (await got(host, () => eventPage(code)))!
const anyScores = (chance: Chance): Scores => [chance.below(6) * 10, chance.below(6) * 10]
const membersOf = ({ players }: EventPage, team: string): EventPlayer[] =>
  players.filter(({ teamId, dropped }) => teamId === team && !dropped)

const pairRound: Move<TeamEvent> = async (teamEvent) => {
  const page = await pageOf(teamEvent)
  const { round, pairs, tables } = planRound(page.event, page)
  if (!pairs.length) return
  await got(host, () => createTeamMatches(teamEvent.id, round, pairs, { tables }))
  return `round ${round} is paired`
}

const drawGames: Move<TeamEvent> = async (teamEvent, chance) => {
  const page = await pageOf(teamEvent)
  const matches = page.matches.filter(
    ({ id, t2 }) => t2 !== null && !page.pairings.some(({ matchId }) => matchId === id),
  )
  if (!matches.length) return
  const { id, round, t1, t2 } = chance.oneOf(matches)
  const others = membersOf(page, t2!)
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
  const refusal = await refused(host, () => createRitualGames(teamEvent.id, id, round, games))
  return `${games.length} games of round ${round} are drawn${refusal ? `: ${refusal}` : ''}`
}

const takeBack: Move<TeamEvent> = async (teamEvent, chance) => {
  const { matches } = await pageOf(teamEvent)
  if (!matches.length) return
  const { id, round } = chance.oneOf(matches)
  const isWhole = chance.oneIn(3)
  const refusal = await refused(host, () =>
    isWhole ? deleteTeamMatches(teamEvent.id, round) : deleteMatchGames(id),
  )
  return `${isWhole ? 'round' : 'the games of a match in round'} ${round} ${refusal ? 'stay' : 'are taken back'}`
}

/** A player tells of a game, or of the whole match, for which any member of a team without a captain speaks. */
const report: Move<TeamEvent> = async (teamEvent, chance) => {
  const page = await pageOf(teamEvent)
  const games = page.pairings.map(({ id, p1, p2 }) => ({ id, sides: [p1, p2], isMatch: false }))
  const matches = page.matches.map(({ id, t1, t2 }) => ({ id, sides: [t1, t2], isMatch: true }))
  const contests = [...games, ...matches].filter(({ sides }) => !sides.includes(null))
  if (!contests.length) return
  const { id, sides, isMatch } = chance.oneOf(contests)
  const at = chance.below(2)
  const speaker = isMatch ? membersOf(page, sides[at]!)[0]?.id : sides[at]!
  if (!speaker) return
  const scores = anyScores(chance)
  const [mine, theirs] = at ? [scores[1], scores[0]] : scores
  const said = teamEvent.said.get(id) ?? {}
  const refusal = await refused(teamEvent.players.get(speaker)!, () =>
    (isMatch ? reportTeamMatch : reportPairingResult)(id, mine, theirs),
  )
  expect(refusal === null).toBe(!said.ruling)
  if (!refusal) teamEvent.said.set(id, { ...said, [at ? 'second' : 'first']: scores })
  return `side ${at + 1} of a ${isMatch ? 'match' : 'game'} reports ${scores.join(':')}`
}

const rule: Move<TeamEvent> = async ({ said, ...teamEvent }, chance) => {
  const page = await pageOf({ said, ...teamEvent })
  const matches = page.matches.filter(({ t2 }) => t2 !== null)
  const contests = [...page.pairings, ...matches]
  if (!contests.length) return
  const { id } = chance.oneOf(contests)
  const [a, b] = anyScores(chance)
  if (matches.some((match) => match.id === id)) {
    const { result, t1Tp, t2Tp } = teamMatchOutcome(a, b, 3)
    const ruling = { t1Score: a, t2Score: b, t1Tp, t2Tp, result, status: 'complete' } as const
    await got(host, () => updateTeamMatch(id, ruling))
  } else {
    const ruling = { p1Score: a, p2Score: b, result: seatResult(a, b), status: 'complete' } as const
    await got(host, () => updatePairing(id, ruling))
  }
  said.set(id, { ...said.get(id), ruling: [a, b] })
  return `the organizer rules ${a}:${b}`
}

const changeTeam: Move<TeamEvent> = async ({ teams, players }, chance) => {
  const entry = chance.oneOf([...players.keys()])
  const leaves = chance.oneIn(3)
  await got(host, () =>
    leaves ? updatePlayer(entry, { dropped: true }) : assignPlayerToTeam(entry, chance.oneOf(teams)),
  )
  return `a player ${leaves ? 'drops out' : 'changes the team'}`
}

playCourses<TeamEvent>('the table of a team event counts what was said of its games and matches', {
  times: 3,
  length: 30,
  toFake: ['Date'],
  async begin() {
    const event = { name: 'Teams', kind: 'teams', pairing: 'swiss', pointsLimit: 2000, rounds: 3 } as const
    const { id, code } = await got(host, () => createEvent(host.id, event))
    const teams: string[] = []
    for (const name of ['Orcs', 'Elves', 'Dwarfs'])
      teams.push((await got(host, () => createTeam(id, name))).id)
    const entries = new Map<string, Player>()
    for (const [at, player] of Object.values(players).entries()) {
      const entry = await got(player, () => joinEvent(id, player.id, { name: 'Player' }))
      await got(host, () => assignPlayerToTeam(entry.id, teams[at % 3]!))
      entries.set(entry.id, player)
    }
    await got(host, () => updateEvent(id, { status: 'active' }))
    return { id, code, teams, players: entries, said: new Map() }
  },
  moves: [
    [3, pairRound],
    [4, drawGames],
    [1, takeBack],
    [10, report],
    [3, rule],
    [2, changeTeam],
  ],
  async end(teamEvent) {
    const { said } = teamEvent
    const { teams, players, matches, pairings } = await pageOf(teamEvent)
    const tellsOf = (id: string, counts: readonly unknown[], disputed: boolean) => {
      const scores = scoresAfter(said.get(id))
      expect([...counts, disputed]).toEqual([scores?.[0], scores?.[1], !scores && said.has(id)])
    }
    for (const { id, p1Score, p2Score, disputed } of pairings) tellsOf(id, [p1Score, p2Score], disputed)
    for (const { id, t1Score, t2Score, disputed } of matches) tellsOf(id, [t1Score, t2Score], disputed)

    const reckoned = new Map(teams.map(({ id }) => [id, { teamPoints: 0, individualWins: 0 }]))
    const score = (team: string | null, kind: 'teamPoints' | 'individualWins', gained: number) => {
      if (team) reckoned.get(team)![kind] += gained
    }
    for (const { id, t1, t2, result } of matches) {
      if (t2 === null) score(t1, 'teamPoints', 3)
      else if (result) {
        score(t1, 'teamPoints', { p1: 3, draw: 2, p2: 1 }[result])
        score(t2, 'teamPoints', { p1: 1, draw: 2, p2: 3 }[result])
      }
      // Whoever has changed the team since has won for the former one.
      for (const game of pairings.filter(({ matchId }) => matchId === id))
        if (game.result === 'p1' || game.result === 'p2')
          score(game.result === 'p1' ? t1 : t2, 'individualWins', 1)
    }
    const table = computeTeamStandings(teams, matches, pairings, teamRosters(players))
    for (const { teamId, ...row } of table) expect(row).toMatchObject(reckoned.get(teamId)!)
  },
})
