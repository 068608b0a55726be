/*
 * Checks the figures computed from a player's own log: streaks, the ranking of rows, and games
 * that lack some of the details. The helpers build records with only the fields that the
 * statistics read.
 */
import { expect, test } from 'vitest'
import type { BattleRecord, BattleResult } from '../records'
import { computeBattleLogStats } from './stats'

/**
 * Each game is logged a day after the one before it, so the arguments stand in the order of play.
 * The dates sort correctly for up to nine results.
 */
const games = (...results: BattleResult[]) =>
  results.map(
    (result, at) =>
      ({
        id: `${at}`,
        createdAt: `2026-03-0${at + 1}`,
        result,
        myScore: 60,
        opponentScore: 40,
      }) as BattleRecord,
  )
const against = (opponentFactionId: string, ...results: BattleResult[]) =>
  games(...results).map((game) => ({ ...game, opponentFactionId }))

test('streaks follow the order in which the games were logged', () => {
  // Reversed on purpose: sorted by `createdAt` the games are win, win, loss, win again, so the
  // best streak is 2 and the current one 1.
  const { overall } = computeBattleLogStats(games('win', 'win', 'loss', 'win').reverse())
  expect(overall).toMatchObject({ currentStreak: 1, bestStreak: 2, winRate: 0.75, avgFor: 60 })
  expect(computeBattleLogStats(games('win', 'draw')).overall).toMatchObject({
    winRate: 0.75,
    currentStreak: 0,
  })
})

test('a matchup played four times ranks below one played five times, whatever the results', () => {
  const lost = against('orks', 'loss', 'loss', 'loss', 'loss', 'loss')
  const won = against('necrons', 'win', 'win', 'win', 'win')
  const { vsFaction } = computeBattleLogStats([...won, ...lost])
  // Four games are below `MIN_RANKED_GAMES`, so the necrons rank as -1, under the 0 of the orks.
  expect(vsFaction.map(({ key, winRate }) => [key, winRate])).toEqual([
    ['orks', 0],
    ['necrons', 1],
  ])
})

test('statistics by role, turn order and detachment leave out games that don’t record them', () => {
  const [first, second] = games('win', 'loss') as [BattleRecord, BattleRecord]
  const stats = computeBattleLogStats([
    { ...first, defender: 'me', myFactionId: 'orks', myDetachments: ['War Horde', 'Bully Boyz'] },
    second,
  ])
  expect(stats.asDefender.games).toBe(1)
  expect(stats.goingFirst.games + stats.goingSecond.games).toBe(0)
  expect(stats.byDetachment.map(({ name, games }) => [name, games])).toEqual([
    ['War Horde', 1],
    ['Bully Boyz', 1],
  ])
})
