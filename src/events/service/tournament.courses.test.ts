import { expect, vi } from 'vitest'
import { type Chance, type Move, playCourses } from '@/platform/testing/courses'
import { championOf } from '../champion'
import { canStartCut, planRound, roundObstacle } from '../nextRound'
import type { EventPage, Pairing } from '../records'
import { seatResult } from '../seatResult'
import { computeStandings } from '../swiss'
import { joinEvent, updatePlayer } from './entries'
import { eventPage } from './reads'
import { reportPairingResult, updatePairing } from './results'
import { createRoundPairings, deleteRoundPairings } from './rounds'
import { createEvent, updateEvent } from './running'
import { got, type Player, refused, type Said, type Scores, scoresAfter, startPlayers } from './testing'

vi.mock('@/backend/client', async () => (await import('./testing')).backendOfPlayers)

const { host, ...players } = startPlayers('host', 'ann', 'bob', 'eve', 'kim', 'lee')

interface Tournament {
  id: string
  code: string
  /** By their entries. */
  players: Map<string, Player>
  left: Set<string>
  /** By the game's row. */
  said: Map<string, Said>
}

const pageOf = async ({ code }: Pick<Tournament, 'code'>) => (await got(host, () => eventPage(code)))!
/** Games whose result is still told: who goes on in a bracket stays there. */
function openGames({ event, pairings }: EventPage): Pairing[] {
  const latest = Math.max(...pairings.map(({ round }) => round))
  return pairings.filter(({ p2, round }) => p2 !== null && (event.pairing === 'swiss' || round === latest))
}
const anyScores = (chance: Chance): Scores => [chance.below(4) * 10, chance.below(4) * 10]

const pairRound: Move<Tournament> = async (tournament, chance) => {
  const page = await pageOf(tournament)
  if (roundObstacle(page.event, page)) return
  const cut = canStartCut(page.event, page.pairings) && chance.oneIn(4) ? chance.oneOf([2, 4]) : undefined
  const { round, pairs, stage } = planRound(page.event, page, cut)
  if (!pairs.length) return
  const paired = pairs.flatMap(({ p1, p2 }) => (p2 === null ? [p1] : [p1, p2]))
  expect(new Set(paired).size).toBe(paired.length)
  // Where both have left a bracket, a bye keeps their place in it.
  const meeting = pairs.flatMap(({ p1, p2 }) => (p2 === null ? [] : [p1, p2]))
  expect(meeting.filter((entry) => tournament.left.has(entry))).toEqual([])
  await got(host, () => createRoundPairings(tournament.id, round, pairs, { stage }))
  return `round ${round} is paired: ${stage}`
}

const takeBack: Move<Tournament> = async (tournament) => {
  const { pairings } = await pageOf(tournament)
  if (!pairings.length) return
  const round = Math.max(...pairings.map((game) => game.round))
  const isPlayed = pairings.some((game) => game.round === round && tournament.said.has(game.id))
  const refusal = await refused(host, () => deleteRoundPairings(tournament.id, round))
  expect(refusal === null).toBe(!isPlayed)
  return `round ${round} ${refusal ? 'stays' : 'is taken back'}`
}

const report: Move<Tournament> = async (tournament, chance) => {
  const games = openGames(await pageOf(tournament))
  if (!games.length) return
  const game = chance.oneOf(games)
  const side = chance.oneOf(['first', 'second'] as const)
  const said = tournament.said.get(game.id) ?? {}
  const scores = said.first && chance.oneIn(2) ? said.first : anyScores(chance)
  const [mine, theirs] = side === 'first' ? scores : [scores[1], scores[0]]
  const player = tournament.players.get(side === 'first' ? game.p1 : game.p2!)!
  const refusal = await refused(player, () => reportPairingResult(game.id, mine, theirs))
  expect(refusal === null).toBe(!said.ruling)
  if (!refusal) tournament.said.set(game.id, { ...said, [side]: scores })
  return `the ${side} player of a game in round ${game.round} reports ${scores.join(':')}`
}

const rule: Move<Tournament> = async (tournament, chance) => {
  const games = openGames(await pageOf(tournament))
  if (!games.length) return
  const { id, round } = chance.oneOf(games)
  const [p1Score, p2Score] = anyScores(chance)
  const result = seatResult(p1Score, p2Score)
  await got(host, () => updatePairing(id, { p1Score, p2Score, result, status: 'complete' }))
  tournament.said.set(id, { ...tournament.said.get(id), ruling: [p1Score, p2Score] })
  return `the organizer rules ${p1Score}:${p2Score} in round ${round}`
}

const leaveOrReturn: Move<Tournament> = async ({ players, left }, chance) => {
  const entry = chance.oneOf([...players.keys()])
  const dropped = !left.has(entry)
  await got(host, () => updatePlayer(entry, { dropped }))
  if (dropped) left.add(entry)
  else left.delete(entry)
  return `one player ${dropped ? 'drops out' : 'is back'}`
}

for (const pairing of ['swiss', 'elimination'] as const)
  playCourses<Tournament>(`a tournament of the kind “${pairing}” goes by what was said of its games`, {
    times: 3,
    length: 30,
    toFake: ['Date'],
    async begin() {
      const event = { name: 'GT', kind: 'tournament', pairing, pointsLimit: 2000, rounds: 3 } as const
      const { id, code } = await got(host, () => createEvent(host.id, event))
      const entries = new Map<string, Player>()
      for (const player of Object.values(players))
        entries.set((await got(player, () => joinEvent(id, player.id, { name: 'Player' }))).id, player)
      await got(host, () => updateEvent(id, { status: 'active' }))
      return { id, code, players: entries, left: new Set(), said: new Map() }
    },
    moves: [
      [4, pairRound],
      [1, takeBack],
      [10, report],
      [3, rule],
      [1, leaveOrReturn],
    ],
    async end(tournament) {
      const page = await pageOf(tournament)
      const points = new Map([...tournament.players.keys()].map((entry) => [entry, 0]))
      const score = (entry: string, gained: number) => points.set(entry, points.get(entry)! + gained)
      const losers = new Set<string>()
      for (const game of page.pairings) {
        const { p1, p2, p1Score, p2Score, disputed } = game
        const scores = scoresAfter(tournament.said.get(game.id))
        if (p2 === null) score(p1, 3)
        else {
          expect([p1Score, p2Score, disputed]).toEqual([
            scores?.[0],
            scores?.[1],
            !scores && tournament.said.has(game.id),
          ])
          if (!scores) continue
          const [first, second] = scores
          score(p1, first > second ? 3 : first === second ? 1 : 0)
          score(p2, second > first ? 3 : first === second ? 1 : 0)
          if (first !== second) losers.add(first > second ? p2 : p1)
        }
      }
      const table = computeStandings(page.players, page.pairings)
      expect(new Map(table.map(({ playerId, matchPoints }) => [playerId, matchPoints]))).toEqual(points)
      const champion = championOf(page.pairings, pairing === 'elimination')
      if (champion && pairing === 'elimination') expect(losers).not.toContain(champion)
    },
  })
