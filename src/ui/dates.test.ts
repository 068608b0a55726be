/*
 * Pins the calendar arithmetic and the range labels to a fixed local clock. Every test starts from
 * 15 March 2026, so expected values for today, presets and fallbacks are derived from that day.
 * The last test moves the clock itself to show that a preset is recognised by its dates alone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  addMonths,
  type DateRange,
  detectPreset,
  isoDaysAgo,
  isValidIso,
  monthGrid,
  monthOf,
  presetRange,
  prettyDate,
  rangeLabel,
  todayIso,
  toggleRangeDate,
} from './dates'

beforeEach(() => {
  vi.useFakeTimers()
  // Half past midnight, local time: in many other time zones, it is still the day before.
  vi.setSystemTime(new Date(2026, 2, 15, 0, 30))
})
// Fake timers stay installed until they are undone, so the real clock is restored after each test.
afterEach(() => vi.useRealTimers())

test('today and earlier days are counted by the local calendar', () => {
  expect([todayIso(), isoDaysAgo(0), isoDaysAgo(30)]).toEqual(['2026-03-15', '2026-03-15', '2026-02-13'])
})

test.each([
  ['2026-02-28', true],
  ['2026-13-01', false],
  ['2026-02-29', false],
  ['2026-2-8', false],
  ['yesterday', false],
  ['', false],
])('%s is a valid date: %s', (text, valid) => {
  // An impossible day rolls over and no longer matches its text: 2026-02-29 becomes 2026-03-01. A
  // text of another shape, such as 2026-2-8, fails the pattern before that.
  expect(isValidIso(text)).toBe(valid)
  if (!valid) expect(prettyDate(text)).toBe(text)
})

test.each([
  ['begins on a Sunday', 2026, 1, '2026-02-01', '2026-03-14'],
  ['begins on a Saturday', 2026, 7, '2026-07-26', '2026-09-05'],
])('the calendar of a month that %s shows six weeks', (_, year, month, first, last) => {
  const days = monthGrid(year, month).flat()
  // 1 August 2026 is a Saturday, weekday 6, so the grid starts at day 1 - 6 = -5, which is 26
  // July. February 2026 needs no lead-in and fills up with 14 days of March.
  expect([days.length, days[0]?.iso, days.at(-1)?.iso]).toEqual([42, first, last])
})

test('the month after December is in the next year, and the month before January in the previous one', () => {
  expect(addMonths({ year: 2026, month: 0 }, -1)).toEqual({ year: 2025, month: 11 })
  expect(addMonths({ year: 2026, month: 11 }, 1)).toEqual({ year: 2027, month: 0 })
  // A text that isn't a date falls back to the fixed clock, hence March, counted as 2.
  expect(monthOf('no date')).toEqual({ year: 2026, month: 2 })
})

test('two taps select a range, whichever end comes first, and a third begins a new one', () => {
  const taps = ['2026-03-10', '2026-03-05', '2026-03-20', '2026-03-20']
  const ranges: DateRange[] = []
  // Each tap is applied to the previous result. The fourth hits the only chosen day again and so
  // clears the range.
  for (const tap of taps) ranges.push(toggleRangeDate(ranges.at(-1) ?? {}, tap))
  expect(ranges).toEqual([
    { from: '2026-03-10' },
    { from: '2026-03-05', to: '2026-03-10' },
    { from: '2026-03-20' },
    {},
  ])
})

test.each([
  [{}, 'All Time'],
  [{ from: '2026-02-13', to: '2026-03-15' }, 'Last 30 Days'],
  [{ from: '2026-02-12', to: '2026-03-14' }, '12 Feb to 14 Mar 2026'],
  [{ from: '2025-12-20', to: '2026-01-10' }, '20 Dec 2025 to 10 Jan 2026'],
  [{ from: '2026-03-05' }, 'Since 5 Mar 2026'],
  [{ to: '2026-03-05' }, 'Up To 5 Mar 2026'],
])('the range %j is called %s', (range, label) => {
  // The second row equals the 30-day preset on the fixed day; the third, one day earlier, matches
  // none and is spelled out, with the year only once because both ends share it.
  expect(rangeLabel(range)).toBe(label)
})

test('the preset for the last 90 days becomes a custom range the next day', () => {
  const range = presetRange(90)
  expect(detectPreset(range)).toBe(90)
  // A range stores only its two dates. A day later the preset yields other dates, so the old range
  // matches none.
  vi.setSystemTime(new Date(2026, 2, 16, 12))
  expect(detectPreset(range)).toBe('custom')
})
