/*
 * Checks the totals in `statistics` together with the functions in `games` that record, remove and
 * merge the games behind them. `gamesOf` wraps plain games in one roster, since the statistics
 * work on games paired with their roster.
 */
import { expect, test } from 'vitest'
import { testGame, testRoster } from '../testing'
import { mergeRosterVersions, recordGame, removeGame } from './games'
import { groupGames, meanPoints, playedGames } from './statistics'

const gamesOf = (...games: ReturnType<typeof testGame>[]) => playedGames([testRoster('r', { games })])

test('average points are rounded half up', () => {
  // The sum is 5 over 4 games, so 1.25. Times ten plus a half is 13, which gives 1.3. An empty
  // list is divided by 1 instead of 0.
  expect(meanPoints(gamesOf(...[2, 1, 1, 1].map((us) => testGame(`${us}`, { us }))), 'us')).toBe('1.3')
  expect(meanPoints([], 'us')).toBe('0.0')
})

test('groups of games are sorted by size, then alphabetically; games without a label are left out', () => {
  const games = gamesOf(
    ...['Zeta', 'Alpha', undefined, 'Beta', 'Beta'].map((critOp, at) => testGame(`${at}`, { critOp })),
  )
  expect(groupGames(games, ({ game }) => game.critOp).map(({ label }) => label)).toEqual([
    'Beta',
    'Alpha',
    'Zeta',
  ])
})

test('a game saved twice counts once, and only the newest 30 are kept', () => {
  let roster = testRoster('r')
  for (let game = 0; game < 31; game++) roster = recordGame(roster, testGame(`${game}`))
  // Ids 0 to 30 make 31 games, so game 0 has fallen out. Saving 30 again replaces its entry and
  // leaves 1 as the oldest.
  roster = recordGame(roster, testGame('30', { us: 5 }))
  expect([roster.games!.length, roster.games![0]!.us, roster.games!.at(-1)!.id]).toEqual([30, 5, '1'])
  expect(removeGame(roster, '30').games![0]!.id).toBe('29')
})

test('a removed game stays removed, even if another device has recorded games since', () => {
  const played = testRoster('r', { games: [testGame('wrong')] })
  const [here, there] = [removeGame(played, 'wrong'), recordGame(played, testGame('next'))]
  // Merged both ways round, because the result must not depend on which device merges.
  const both = [mergeRosterVersions(here, there), mergeRosterVersions(there, here)]
  expect(both.map(({ games = [] }) => games.map(({ id }) => id))).toEqual([['next'], ['next']])
})
