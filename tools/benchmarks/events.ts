// Measures pairing a round in which one player has already met everybody, and the standings of a large tournament.
import { seededRandom } from '@/basics/seededRandom'
import type { Pairing } from '@/events/records'
import { computeStandings, pairSwissRound } from '@/events/swiss'
import { time, timeEach } from './time'

const entries = (count: number) =>
  Array.from({ length: count }, (_, at) => ({ id: `player-${at}`, dropped: false }))

/**
 * The id that sorts first as text wins, and the scores agree with that: 80 to 60 for p1, or 80 to
 * 90 against. As text, player-10 comes before player-2.
 */
const meeting = (round: number, p1: string, p2: string): Pairing => ({
  id: `${round}-${p1}-${p2}`,
  eventId: 'event',
  round,
  p1,
  p2,
  p1Score: 80,
  p2Score: p1 < p2 ? 60 : 90,
  result: p1 < p2 ? 'p1' : 'p2',
  status: 'complete',
  disputed: false,
  organizerRuled: false,
})

const random = seededRandom(5)
const players = entries(64)
const [first, ...others] = players
/**
 * The first player gets one game against each of the other 63, so every opponent left for them is
 * a repeat.
 */
const known = others.map(({ id }, round) => meeting(round, first!.id, id))
time('a round of 64, one of whom has met everybody', () => pairSwissRound(players, known, random))

const many = entries(128)
const games: Pairing[] = []
// Each round is paired from the games of the earlier rounds and only then added to them, so the
// rounds have to run in order.
for (let round = 1; round <= 8; round++)
  games.push(
    ...time(`round ${round} of 128`, () => pairSwissRound(many, games, random)).map(({ p1, p2 }) =>
      meeting(round, p1, p2!),
    ),
  )
timeEach('the table of 128 players after 8 rounds', 20, () => computeStandings(many, games))
