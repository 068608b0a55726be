import { expect, test } from 'vitest'
import type { PublicGameStat } from '@/events/gameStats'
import type { MetaFactionRow } from '@/w40k/battle/public/mirror'
import { eventKindFilterOptions, filteredStats, type StatsFilters } from './figures'
import { listFileName, winLossRecordText } from './texts'

const game = (more: Partial<PublicGameStat> = {}): PublicGameStat => ({
  source: 'personal',
  edition: '11e',
  factionA: 'orks',
  detachmentsA: ['War Horde'],
  factionB: 'aeldari',
  detachmentsB: [],
  scoreA: 60,
  scoreB: 50,
  missionA: 'Purge',
  missionB: 'Hold',
  result: 'a',
  playedOn: '2026-12-10',
  ...more,
})

const week = (more: Partial<MetaFactionRow> = {}): MetaFactionRow => ({
  periodStart: '2026-12-07',
  factionId: 'orks',
  disposition: '',
  wins: 4,
  games: 10,
  ...more,
})

const times = (count: number, more: Partial<PublicGameStat>) =>
  Array.from({ length: count }, () => game(more))

const figures = (
  games: PublicGameStat[],
  { weeks = [], ...choices }: Partial<StatsFilters> & { weeks?: MetaFactionRow[] } = {},
) =>
  filteredStats(
    { games, weeks, recent: [], error: null, loaded: true, mirrored: true, matchups: [], weekends: [] },
    { source: 'all', range: {}, mission: '', ...choices },
  )

const ORKS = [...times(3, {}), ...times(2, { result: 'draw' }), game({ result: 'b' })]

test('tournament results from outside the app are added to a faction’s own games, unless a mission or a league is chosen', () => {
  const weeks = [week(), week({ disposition: 'Take and Hold', games: 99 }), week({ factionId: undefined })]
  const { factions, mirroredGames, dispositions } = figures(ORKS, { weeks })
  expect(factions.find(({ factionId }) => factionId === 'orks')).toMatchObject({
    games: 16,
    wins: 7,
    draws: 2,
    losses: 7,
    winRate: 0.5,
    scoredGames: 6,
  })
  expect([mirroredGames, dispositions().length]).toEqual([10, 1])
  for (const choice of [{ mission: 'Purge' }, { source: 'league' as const }]) {
    const none = figures(ORKS, { weeks, ...choice })
    expect([none.mirroredGames, none.dispositions()]).toEqual([0, []])
  }
  expect(figures([], { weeks, range: { to: '2026-12-06' } }).factions).toEqual([])
})

test('faction statistics never include doubles, and include Combat Patrols only if the player filters by them; mission statistics include both', () => {
  const games = [...times(2, { source: 'doubles' }), game({ source: 'combat-patrol', missionA: undefined })]
  const all = figures(games)
  expect([all.factions, all.detachments()]).toEqual([[], []])
  expect(all.missions().map(({ name, games }) => [name, games])).toEqual([
    ['Hold', 3],
    ['Purge', 2],
  ])
  expect([all.leavesOutTeams, all.leavesOutPatrols]).toEqual([true, true])
  expect(figures(games, { source: 'doubles' }).factions).toEqual([])
  const patrols = figures(games, { source: 'combat-patrol' })
  expect(patrols.factions.map(({ factionId }) => factionId)).toEqual(['orks', 'aeldari'])
  expect([patrols.detachments().length, patrols.leavesOutPatrols]).toEqual([1, false])
  expect(eventKindFilterOptions(games).map(([source]) => source)).toEqual([
    'all',
    'tournament',
    'league',
    'crusade',
    'doubles',
    'combat-patrol',
    'personal',
  ])
})

test('a faction with five games ranks above one with four, even if it lost all of them', () => {
  const games = [
    ...times(4, { factionA: 'constructor', factionB: undefined }),
    ...times(5, { factionB: undefined, result: 'b' }),
  ]
  expect(figures(games).factions.map(({ factionId }) => factionId)).toEqual(['orks', 'constructor'])
})

test('filtering by a mission counts only the side that played it, and both dates of a range are included', () => {
  const days = ['2026-12-01', '2026-12-02', '2026-12-03'].map((playedOn) => game({ playedOn }))
  const chosen = figures(days, { mission: 'Hold', range: { from: '2026-12-02', to: '2026-12-03' } })
  expect(chosen.factions.map(({ factionId, games }) => [factionId, games])).toEqual([['aeldari', 2]])
  expect(chosen.missions()).toHaveLength(2)
})

test('games of another edition don’t count', () => {
  expect(figures([game(), game({ edition: '10e' })])).toMatchObject({ ownGames: 1, leavesOutEditions: true })
})

test('a record reads “12g · 7-0-5”, and the file name of a list has only lower-case letters, digits and hyphens', () => {
  expect(winLossRecordText({ games: 1234, wins: 7, losses: 5 })).toBe('1,234g · 7-5')
  expect(winLossRecordText({ games: 12, wins: 7, draws: 0, losses: 5 })).toBe('12g · 7-0-5')
  expect(listFileName('Space Marines · Gladius Task Force')).toBe('space-marines-gladius-task-force.txt')
  expect(listFileName('Орки')).toBe('army-list.txt')
})
