/*
 * Checks how planRound chooses the pairs of the next round for brackets, Swiss rounds, team events
 * and leagues, and when nextRoundObstacle holds that round up. The tests share small builders that
 * cast partial objects to the full types, so a record holds just the fields its test depends on.
 * Most tests feed in the games played so far and compare the planned pairs; the one with three
 * teams adds each plan to the matches before asking for the next. The rules on who may still join
 * or be paired are checked against the same kinds of games.
 */
import { expect, test } from 'vitest'
import { championOf, mayBePaired } from './champion'
import { acceptsNewPlayers } from './entryRules'
import { nextRoundObstacle, planRound } from './nextRound'
import type { Event, EventBundle, Pairing, TeamMatch } from './records'

const players = ['a', 'b', 'c', 'd', 'e'].map((id) => ({ id, dropped: false }))
/**
 * The stage defaults to 'cut', so a game of an ordinary round must pass 'swiss', or the event
 * counts as being in its bracket. The id, such as '1a', stays unique as long as p1 has one game
 * per round.
 */
const game = (round: number, p1: string, p2: string | null, result?: Pairing['result'], stage = 'cut') =>
  ({ id: `${round}${p1}`, round, p1, p2, result, stage, status: 'pending' }) as Pairing
const bundle = (pairings: Pairing[]) =>
  ({ players, pairings, teams: [], matches: [] }) as unknown as EventBundle
const event = (pairing: Event['pairing'], kind: Event['kind'] = 'tournament') => ({ kind, pairing }) as Event

test('an elimination pairs the winners of each round until there is one champion', () => {
  const knockout = event('elimination')
  // Five players need a bracket of eight places, so three of them get byes and only one game is
  // played.
  const first = planRound(knockout, bundle([]), undefined, () => 0)
  expect(first).toMatchObject({ round: 1, stage: 'cut', drawn: true })
  expect(first.pairs.filter(({ p2 }) => p2 === null)).toHaveLength(3)

  // The bye takes a through and c wins as p2. The pairs come from these rows alone: d and e are
  // active players but aren't in the bracket.
  const half = [game(1, 'a', null), game(1, 'b', 'c', 'p2')]
  expect(planRound(knockout, bundle(half)).pairs).toEqual([{ p1: 'a', p2: 'c' }])
  expect(nextRoundObstacle(knockout, bundle(half))).toBeUndefined()
  // A draw leaves nobody to advance, so the game counts as unfinished although it has a result.
  expect(nextRoundObstacle(knockout, bundle([game(1, 'a', 'b', 'p1'), game(1, 'c', 'd', 'draw')]))).toBe(
    'unfinished',
  )
  expect(nextRoundObstacle(knockout, bundle([...half, game(2, 'a', 'c', 'p1')]))).toBe('champion')
})

test('a player who leaves an elimination bracket after it was drawn isn’t paired again, and their next opponent gets a bye', () => {
  const games = [game(1, 'a', 'b', 'p1'), game(1, 'c', 'd', 'p1'), game(1, 'e', null), game(1, 'f', null)]
  // The list must include f, because planRound treats an id that isn't among the active players as
  // having left.
  const without = (...left: string[]) => ({
    ...bundle(games),
    players: [...players, { id: 'f' }].map(({ id }) => ({ id, dropped: left.includes(id) })) as never,
  })
  const pairs = (...left: string[]) => planRound(event('elimination'), without(...left)).pairs
  expect(pairs('a')[0]).toEqual({ p1: 'c', p2: null })
  expect(pairs('c')[0]).toEqual({ p1: 'a', p2: null })
  // If both players of a game have left, a bye keeps their place in the bracket, so their next opponent gets a bye,
  // too.
  expect(pairs('a', 'c')).toEqual([
    { p1: 'a', p2: null },
    { p1: 'e', p2: 'f' },
  ])
  // A bye can decide the bracket, too: the last round has a single row without an opponent, so c
  // wins it.
  expect(championOf([...games, game(2, 'c', null)], true)).toBe('c')
})

test('a disputed result holds up the next round, except in a league', () => {
  const disputed = { ...game(1, 'a', 'b', undefined, 'swiss'), disputed: true }
  expect(nextRoundObstacle(event('swiss'), bundle([disputed]))).toBe('disputed')
  // Team events keep their disputes in the matches, not in the pairings, and either list can hold
  // up the round.
  const matches = [{ id: 'm', round: 1, t1: 'x', t2: 'y', disputed: true }] as EventBundle['matches']
  expect(nextRoundObstacle(event('swiss', 'teams'), { ...bundle([]), matches })).toBe('disputed')
  expect(nextRoundObstacle(event('open', 'league'), bundle([disputed]))).toBeUndefined()
})

test('once a bracket is drawn nobody can join, and only players still in it are paired', () => {
  const knockout = { ...event('elimination'), status: 'active', registrationOpen: true } as Event
  const paired = (games: Pairing[], on = knockout) =>
    players.map(({ id }) => id).filter((id) => mayBePaired(on, games, id))
  expect(acceptsNewPlayers(knockout, [], [])).toBe(true)
  const first = [game(1, 'a', 'b', 'p1'), game(1, 'c', 'd'), game(1, 'e', null)]
  // b has lost and is out; c and d both stay in because their game has no result yet.
  expect([acceptsNewPlayers(knockout, [], first), paired(first)]).toEqual([false, ['a', 'c', 'd', 'e']])
  expect(paired([...first, game(2, 'a', 'c', 'p1')])).toEqual([])

  const swiss = { ...knockout, pairing: 'swiss' } as Event
  const rounds = [game(1, 'a', 'b', 'p1', 'swiss'), game(1, 'c', 'd', 'p1', 'swiss')]
  expect([acceptsNewPlayers(swiss, [], rounds), paired(rounds, swiss)]).toEqual([
    true,
    ['a', 'b', 'c', 'd', 'e'],
  ])
  // One cut game is enough to close entry, and from then on b and d are out although the Swiss
  // rounds never eliminated them.
  const cut = [...rounds, game(2, 'a', 'c')]
  expect([acceptsNewPlayers(swiss, [], cut), paired(cut, swiss)]).toEqual([false, ['a', 'c']])
})

test('three teams all meet, and each has one bye, whatever the results', () => {
  const teams = ['x', 'y', 'z'].map((id) => ({ id }))
  for (const result of ['p1', 'draw', 'p2'] as const) {
    // This array grows while the rounds are planned, since planRound derives byes and earlier
    // meetings from it. The draw is left to Math.random, so the outcome has to hold for any order.
    const matches: Partial<TeamMatch>[] = []
    for (const round of [1, 2, 3]) {
      const teamEvent = { ...bundle([]), players: [], teams, matches } as unknown as EventBundle
      const { pairs } = planRound(event('swiss', 'teams'), teamEvent)
      matches.push(...pairs.map(({ p1: t1, p2: t2 }) => ({ round, t1, t2, result })))
    }
    // A bye has null as t2, which sorts as 'null' before x, y and z and is joined as an empty
    // text, giving '-x'.
    const met = matches.map(({ t1, t2 }) => [t1, t2].sort().join('-'))
    expect(met.sort()).toEqual(['-x', '-y', '-z', 'x-y', 'x-z', 'y-z'])
  }
})

test.each([
  [
    'a late joiner gets no bye, since the other two have already met',
    [game(1, 'a', 'b', 'p1', 'swiss')],
    'b',
  ],
  [
    'the best one gets a second bye if only the other two haven’t met yet',
    [
      ...['a', 'b', 'c'].map((id, at) => game(at + 1, id, null, undefined, 'swiss')),
      game(2, 'a', 'c', 'p1', 'swiss'),
      game(3, 'a', 'b', 'p1', 'swiss'),
    ],
    'a',
  ],
])('with three players, %s', (_, games, bye) => {
  const three = { ...bundle(games), players: players.slice(0, 3) } as EventBundle
  // The bye is expected as the last pair. Draws near both ends of the random range must give it to
  // the same player, so chance has no say here.
  const byeOf = (draw: number) => planRound(event('swiss'), three, undefined, () => draw).pairs.at(-1)
  expect([byeOf(0), byeOf(0.9)]).toMatchObject(Array(2).fill({ p1: bye, p2: null }))
})

test('a match between teams has as many tables as the largest team has players, and a match between pairs has one', () => {
  const teamIds = ['x', 'x', 'x', 'y', 'y']
  const seated = players.map((player, at) => ({ ...player, teamId: teamIds[at] }))
  const teams = [{ id: 'x' }, { id: 'y' }]
  const tables = (kind: Event['kind']) =>
    planRound(event('swiss', kind), { ...bundle([]), players: seated, teams } as EventBundle).tables
  expect([tables('teams'), tables('doubles')]).toEqual([3, 1])
})

test('in doubles, a team whose players have both left is no longer paired, but a team that has no players yet is', () => {
  // a and b, the whole of team x, have left. Three teams remain, hence the null of one bye in the
  // expected set.
  const left = players.map((player, at) => ({ ...player, teamId: 'xxyyz'[at], dropped: at < 2 }))
  const teams = ['x', 'y', 'z', 'named'].map((id) => ({ id }))
  const { pairs } = planRound(event('swiss', 'doubles'), { ...bundle([]), players: left, teams } as never)
  expect(new Set(pairs.flatMap(({ p1, p2 }) => [p1, p2]))).toEqual(new Set(['y', 'z', 'named', null]))
})

test('the cut begins with the best players, and in a league the odd player sits out without a bye', () => {
  const swiss = [game(1, 'a', 'b', 'p1', 'swiss'), game(1, 'c', 'd', 'p1', 'swiss')]
  // The winners a and c lead the table, so a cut of two is the final itself.
  const cut = planRound(event('swiss'), bundle(swiss), 2)
  expect(cut).toMatchObject({ round: 2, stage: 'cut', pairs: [{ p1: 'a', p2: 'c' }] })
  const league = planRound(event('open', 'league'), bundle([]))
  expect(league.pairs).toHaveLength(2)
  expect(league.pairs.every(({ p2 }) => p2 !== null)).toBe(true)
  expect(league.sitsOut).toBeDefined()
})
