import { expect, test } from 'vitest'
import { tallyOf, tallyText, winRate } from './tally'

test('half a percent counts up, and no games are no wins', () => {
  const eight = tallyOf(Array.from({ length: 8 }, (_, at) => ({ result: at ? 'loss' : 'win' })))
  expect([winRate(eight), tallyText(eight), winRate(tallyOf())]).toEqual([13, '1-0-7', 0])
})
