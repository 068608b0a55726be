/*
 * Covers which weeks enter the tournament statistics and how an average margin is worded.
 */
import { expect, test } from 'vitest'
import { completeWeeks, type MetaFactionRow, marginLabel } from './mirror'

const week = (more: Partial<MetaFactionRow> = {}): MetaFactionRow => ({
  periodStart: '2026-12-07',
  factionId: 'orks',
  disposition: '',
  wins: 4,
  games: 10,
  ...more,
})

test('a week is left out of the statistics until its overall results show a win', () => {
  // The 3 wins by disposition don't close the week: only the overall row counts, and it has none
  // in 40 games.
  const open = [week({ games: 40, wins: 0 }), week({ disposition: 'Hold', games: 40, wins: 3 })]
  const before = week({ periodStart: '2026-11-30' })
  expect(completeWeeks([...open, before])).toEqual([before])
  const counted = [week({ games: 40, wins: 1 }), open[1]!, before]
  expect(completeWeeks(counted)).toBe(counted)
})

test.each([
  [2.25, '+2.3 VP'],
  [-2.25, '-2.2 VP'],
  [-0.04, '0.0 VP'],
  [undefined, ''],
])('an average margin of %s victory points is shown as "%s"', (margin, text) =>
  expect(marginLabel(margin)).toBe(text),
)
