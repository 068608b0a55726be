/*
 * Plays random runs of pairing, reporting, ruling, leaving and joining against a tournament on a
 * test server, once with Swiss pairing and once as a bracket. The moves go through the service,
 * and `said`, `left` and `gone` record what the server should now hold. Some requests lose their
 * answers on the way, so checks then rely on reading the event again. At the end, the points are
 * added up from the record and have to match both the stored games and the computed standings.
 */
import { expect, vi } from 'vitest'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import { championOf } from '../champion'
import { canStartCut, nextRoundObstacle, planRound } from '../nextRound'
import type { EventPage, Pairing } from '../records'
import { resultForSeat, seatResultFromScores } from '../seatResult'
import { computeStandings } from '../swiss'
import { addGuest, joinEvent, removePlayer, updatePlayer } from './entries'
import { eventPage } from './reads'
import { reportPairingResult, updatePairing } from './results'
import { createRoundPairings, deleteOrganizerRound } from './rounds'
import {
  agreedResult,
  asPlayer,
  createRunningEvent,
  type GameReports,
  got,
  type Player,
  type ReportedOutcome,
  refused,
  type Scores,
  signUpPlayers,
} from './testing'

// Every service call in this test goes through the mock, which sends it as the player last passed
// to `asPlayer`.
vi.mock('@/backend/client', async () => (await import('./testing')).backendClientMock)

/**
 * Empty objects until the `beforeAll` hook has signed the players up, so their ids can be used
 * only inside moves, `begin` and `end`.
 */
const { host, ...others } = signUpPlayers('host', 'ann', 'bob', 'eve', 'kim', 'lee', 'max')

interface Tournament {
  id: string
  code: string
  /** By entry id; undefined for guests, who have no account. */
  players: Map<string, Player | undefined>
  /**
   * Entry ids of players who have dropped out. They stay in `players` too, because their games
   * still count.
   */
  left: Set<string>
  /** Reports by the id of the game. */
  said: Map<string, GameReports>
  /** Games of rounds that were taken back. A phone that was offline may still report them. */
  gone: Pairing[]
}

const pageOf = async ({ code }: Pick<Tournament, 'code'>) => (await got(host, () => eventPage(code)))!
/**
 * Games that can still be reported. In a bracket, these are only the games of the latest round, whose winners haven't
 * been paired again yet.
 */
function openGames({ event, pairings }: EventPage): Pairing[] {
  // Without any games this is -Infinity, which does no harm because there is nothing to filter.
  const latest = Math.max(...pairings.map(({ round }) => round))
  return pairings.filter(({ p2, round }) => p2 !== null && (event.pairing === 'swiss' || round === latest))
}
const anyOutcome = (chance: RandomSource): ReportedOutcome => {
  const scores: Scores = [chance.below(4) * 10, chance.below(4) * 10]
  // A quarter of the outcomes name a winner, who may contradict the scores: 10:30 with 'p1' means
  // that the second player conceded.
  return chance.oneIn(4) ? [...scores, chance.oneOf(['p1', 'p2'])] : scores
}

const pairRound: CourseMove<Tournament> = async (tournament, chance) => {
  const page = await pageOf(tournament)
  if (nextRoundObstacle(page.event, page)) return
  // Where a cut is possible, it is taken only now and then, so that runs also go on with ordinary
  // rounds.
  const cut = canStartCut(page.event, page.pairings) && chance.oneIn(4) ? chance.oneOf([2, 4]) : undefined
  const { round, pairs, stage } = planRound(page.event, page, cut)
  if (!pairs.length) return
  const paired = pairs.flatMap(({ p1, p2 }) => (p2 === null ? [p1] : [p1, p2]))
  // Nobody may be paired twice in a round. A bye adds just one entry to the list.
  expect(new Set(paired).size).toBe(paired.length)
  // In the bracket, a player who has left may still get a bye, but no opponent.
  const meeting = pairs.flatMap(({ p1, p2 }) => (p2 === null ? [] : [p1, p2]))
  expect(meeting.filter((entry) => tournament.left.has(entry))).toEqual([])
  const isHeard = !chance.oneIn(5)
  // The answer isn't looked at, since on a deaf line it is lost although the round is stored. The
  // count of games at the end of this move tells.
  await asPlayer(
    host,
    () => createRoundPairings(tournament.id, round, pairs, { stage }),
    isHeard ? 'good' : 'deaf',
  )
  // The same round can't be stored twice, whether by another organizer or again after a lost answer.
  const again = planRound(page.event, page)
  if (!isHeard || chance.oneIn(5))
    expect(
      await refused(host, () => createRoundPairings(tournament.id, round, again.pairs, again)),
    ).not.toBeNull()
  expect((await pageOf(tournament)).pairings).toHaveLength(page.pairings.length + pairs.length)
  return `round ${round} is paired: ${stage}`
}

const takeBack: CourseMove<Tournament> = async (tournament, chance) => {
  const { pairings } = await pageOf(tournament)
  if (!pairings.length) return
  const { round } = chance.oneOf(pairings)
  const games = pairings.filter((game) => game.round === round)
  // A single report or ruling is enough to keep the whole round.
  const isPlayed = games.some(({ id }) => tournament.said.has(id))
  await asPlayer(host, () => deleteOrganizerRound(tournament.id, round))
  const rest = (await pageOf(tournament)).pairings.length
  // Counting the games that remain shows the effect itself: of five games, taking back an unplayed
  // round of three leaves two, while a played round leaves all five.
  expect(rest).toBe(pairings.length - (isPlayed ? 0 : games.length))
  // Byes are left out because nobody can report them, and `report` relies on both sides being
  // there.
  if (!isPlayed) tournament.gone.push(...games.filter(({ p2 }) => p2 !== null))
  return `round ${round} ${isPlayed ? 'stays' : 'is taken back'}`
}

const report: CourseMove<Tournament> = async (tournament, chance) => {
  const { players, said, gone } = tournament
  const isGone = gone.length > 0 && chance.oneIn(8)
  const games = isGone ? gone : openGames(await pageOf(tournament))
  if (!games.length) return
  const game = chance.oneOf(games)
  const side = chance.oneOf(['first', 'second'] as const)
  const player = players.get(side === 'first' ? game.p1 : game.p2!)
  // Guests can't report for lack of an account. Players who deleted their entry after a round was
  // taken back are no longer in the map either.
  if (!player) return
  const known = said.get(game.id) ?? {}
  // Repeating the first player's outcome half of the time makes agreement common. Independent
  // random outcomes would nearly always end in a dispute.
  const outcome = known.first && chance.oneIn(2) ? known.first : anyOutcome(chance)
  const [a, b, won] = outcome
  const isFirst = side === 'first'
  // Sent only if the outcome names a winner, and told from the speaker's seat: if 'p1' won, the
  // second player reports a loss. The id stays the same when this side reports the game again.
  const battle = won && {
    id: `${side} ${game.id}`,
    result: resultForSeat(isFirst ? 'p1' : 'p2', won),
    ...{ myFactionId: '', opponentFactionId: '', rosterName: '' },
  }
  const line = chance.oneIn(6) ? 'deaf' : 'good'
  const [mine, theirs] = isFirst ? [a, b] : [b, a]
  const { error } = await asPlayer(player, () => reportPairingResult(game.id, mine, theirs, battle), line)
  if (isGone) expect(error).not.toBeNull()
  else if (!known.ruling) {
    // On a deaf line an error is expected even though the report arrived, so only a good line can
    // prove that it was accepted.
    if (line === 'good') expect(error).toBeNull()
    // Recorded for lost answers too, because the server has stored the report. After a ruling
    // nothing is recorded, and the final check shows that the ruling stood.
    said.set(game.id, { ...known, [side]: outcome })
  }
  return `the ${side} player of a game in round ${game.round} reports ${outcome.join(':')}${isGone ? ' too late' : ''}`
}

const rule: CourseMove<Tournament> = async (tournament, chance) => {
  const games = openGames(await pageOf(tournament))
  if (!games.length) return
  const { id, round } = chance.oneOf(games)
  const ruling = anyOutcome(chance)
  const [p1Score, p2Score, won] = ruling
  // A named winner goes before the scores, so a ruling of 10:30 with 'p1' is stored as a win for
  // the first player.
  const result = won ?? seatResultFromScores(p1Score, p2Score)
  await got(host, () => updatePairing(id, { p1Score, p2Score, result, status: 'complete' }))
  tournament.said.set(id, { ...tournament.said.get(id), ruling })
  return `the organizer rules ${ruling.join(':')} in round ${round}`
}

/** Before their first game, players leave by deleting their entry. Only the organizer lets dropped players back in. */
const leaveOrReturn: CourseMove<Tournament> = async (tournament, chance) => {
  const { players, left } = tournament
  if (!players.size) return
  // Half of the time, someone who has left is chosen on purpose, if there is anyone. Otherwise the
  // choice is among all entries, which include those who have left.
  const entry = chance.oneOf([...(left.size && chance.oneIn(2) ? left : players.keys())])
  const player = players.get(entry)
  if (left.has(entry)) {
    // The player's own attempt must fail before the organizer's succeeds. Guests have no account
    // to try it with.
    if (player) expect(await refused(player, () => updatePlayer(entry, { dropped: false }))).not.toBeNull()
    await got(host, () => updatePlayer(entry, { dropped: false }))
    left.delete(entry)
    return 'a player comes back'
  }
  // A bye counts as being paired. If the player's only round was taken back, they can delete their
  // entry again.
  const isPaired = (await pageOf(tournament)).pairings.some(({ p1, p2 }) => p1 === entry || p2 === entry)
  await got(player ?? host, () => (isPaired ? updatePlayer(entry, { dropped: true }) : removePlayer(entry)))
  // A paired entry stays in `players` because its points are still reckoned at the end. A deleted
  // one must go, or the final table would lack a row that the test expects.
  if (isPaired) left.add(entry)
  else players.delete(entry)
  return `a player ${isPaired ? 'drops out' : 'leaves'}`
}

const comeLate: CourseMove<Tournament> = async ({ id, players }) => {
  const present = [...players.values()]
  // Finds someone without an entry, which can be a player who left before their first game. Once
  // all six are in, the organizer adds a guest instead.
  const late = Object.values(others).find((player) => !present.includes(player))
  const entry = await got(late ?? host, () =>
    late ? joinEvent(id, late.id, { name: 'Late' }) : addGuest(id, { name: 'Guest' }),
  )
  // For a guest this stores undefined, which other moves take to mean that the host has to act for
  // them.
  players.set(entry.id, late)
  return `a ${late ? 'player' : 'guest'} joins late`
}

for (const pairing of ['swiss', 'elimination'] as const)
  playRandomCourses<Tournament>(`the standings of a ${pairing} tournament follow from reports and rulings`, {
    times: 6,
    length: 30,
    toFake: ['Date'],
    async begin() {
      const { id, code, entries } = await createRunningEvent(
        host,
        { pairing },
        Object.values(others).slice(1),
      )
      return { id, code, players: entries, left: new Set(), said: new Map(), gone: [] }
    },
    moves: [
      [4, pairRound],
      [1, takeBack],
      [10, report],
      [3, rule],
      [1, leaveOrReturn],
      [1, comeLate],
    ],
    async end(tournament) {
      const page = await pageOf(tournament)
      // Starts everyone at zero, including those who have dropped out or never played, since the
      // table is compared as a whole.
      const points = new Map([...tournament.players.keys()].map((entry) => [entry, 0]))
      const score = (entry: string, gained: number) => points.set(entry, points.get(entry)! + gained)
      const losers = new Set<string>()
      for (const { id, p1, p2, p1Score, p2Score, result, disputed } of page.pairings) {
        if (p2 === null) {
          // A bye earns the same three points as a win.
          score(p1, 3)
          continue
        }
        const counts = agreedResult(tournament.said.get(id))
        expect([p1Score, p2Score, result, disputed]).toEqual(counts)
        const [, , won] = counts
        // One point each for a draw, three for a win. Games without an agreed result give nothing,
        // so they add neither points nor losers.
        if (won === 'draw') for (const entry of [p1, p2]) score(entry, 1)
        else if (won) {
          score(won === 'p1' ? p1 : p2, 3)
          losers.add(won === 'p1' ? p2 : p1)
        }
      }
      const table = computeStandings(page.players, page.pairings)
      // Comparing whole maps also catches a player who is missing from the table or listed without
      // an entry.
      expect(new Map(table.map(({ playerId, matchPoints }) => [playerId, matchPoints]))).toEqual(points)
      const champion = championOf(page.pairings, pairing === 'elimination')
      // One defeat puts a player out of a bracket, so its champion can't have lost a game. A Swiss
      // winner may have, so the check is limited to brackets.
      if (champion && pairing === 'elimination') expect(losers).not.toContain(champion)
    },
  })
