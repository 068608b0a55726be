/*
 * Checks how tournaments are read from storage, put together with their games and offered for a
 * new game. The helpers build a valid tournament of four rounds and games tagged for it, and each
 * test changes just the fields it is about.
 */
import { expect, test } from 'vitest'
import type { BattleRecord, TournamentRun } from '../records'
import { activeRunForSetup, healTournamentRun, recordLine, runViews } from './tournamentRuns'

const run = (fields: Partial<TournamentRun> = {}): TournamentRun => ({
  id: 'gt',
  name: 'GT',
  date: '2026-03-10',
  armyId: 'a',
  armyName: 'A',
  factionId: 'orks',
  pointsLimit: 2000,
  mode: 'tactical',
  rounds: 4,
  edition: '11e',
  createdAt: '2026-03-01T10:00:00.000Z',
  ...fields,
})
/**
 * All games share a date, so `createdAt` decides their order, and a higher round was logged later.
 */
const game = (round: number, fields: Partial<BattleRecord> = {}) =>
  ({
    id: `g${round}`,
    date: '2026-03-10',
    createdAt: `2026-03-10T1${round}`,
    rosterName: 'A',
    myFactionId: 'orks',
    result: 'win',
    myScore: 70,
    opponentScore: 50,
    tournament: { id: 'gt', name: 'GT', rounds: 4, round },
    ...fields,
  }) as BattleRecord

test.each([
  ['nine rounds', { rounds: 9 }],
  ['no points', { pointsLimit: 0 }],
  ['a short date', { date: '2026-3-1' }],
  ['a blank name', { name: '  ' }],
  ['a name of 81 letters', { name: 'x'.repeat(81) }],
])('a stored tournament with %s is dropped', (_, fields) => {
  expect(healTournamentRun(run(fields))).toBeUndefined()
  // The unchanged tournament passes, so each case above is dropped because of its one changed
  // field.
  expect(healTournamentRun(run())).toEqual(run())
})

test('a tournament shows its wins, losses and draws so far, and the next round to play', () => {
  // Rounds 1 and 3 are played, so the first gap is round 2. The points add up to 70 + 70 and 50 +
  // 50.
  const [view] = runViews([run()], [game(3, { result: 'loss' }), game(1)])
  expect(view).toMatchObject({ local: true, nextRound: 2, finished: false, vpFor: 140, vpAgainst: 100 })
  expect(view && recordLine(view)).toBe('1-1-0')
})

test('a tournament from another device is rebuilt from its games, and is over after the last round', () => {
  // Without its first entry, the list lacks round 4 and leaves rounds 3, 2 and 1.
  const all = [4, 3, 2, 1].map((round) => game(round))
  expect(runViews([], all.slice(1))).toMatchObject([{ local: false, finished: false, nextRound: 4 }])
  expect(runViews([], all)).toMatchObject([{ run: { name: 'GT', pointsLimit: 2000 }, finished: true }])
  // A tournament stored here is over only when the player says so.
  expect(runViews([run()], all)).toMatchObject([{ local: true, finished: false }])
})

// The tournament begins on 2026-03-10, so these days lie -1, 3 and 4 days from its start.
test.each([
  ['tomorrow', '2026-03-09', 'gt'],
  ['three days ago', '2026-03-13', 'gt'],
  ['four days ago', '2026-03-14', undefined],
])(
  'for a new game, the player is offered their tournament from the day before it begins to three days after: tournament %s',
  (_, today, offered) => {
    expect(activeRunForSetup(runViews([run()], []), today)?.run.id).toBe(offered)
    expect(activeRunForSetup(runViews([run({ finishedAt: 'x' })], []), today)).toBeUndefined()
  },
)
