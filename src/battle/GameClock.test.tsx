// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { startClock } from './clockStore'
import { GameClock } from './GameClock'

// Keeps the limit's sheet and dialog out of this test, which is only about the times.
vi.mock('./ClockLimit', () => ({ ClockLimit: () => null }))

const HOUR = 3_600_000

test('the game clock keeps its time and goes on if the phone’s own clock is changed, even while the battle is closed', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  const side = { name: 'Ann', accent: '#fff' }
  const clock = <GameClock battle="b" activeTurn="me" at="1" sides={{ me: side, opponent: side }} />
  const show = (isShown: boolean) => act(async () => root.render(isShown && clock))
  const pass = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000))
  // Moves the system time without firing timers, as when the phone's clock is set or the phone
  // sleeps.
  const setBy = (hours: number) => vi.setSystemTime(Date.now() + hours * HOUR)
  // Finds the first time on the page, which is that of "me", as that half is rendered first.
  const shown = () => /(\d+:)?\d\d:\d\d/.exec(place.textContent!)![0]

  await show(true)
  await act(async () => startClock('b', 'me'))
  await pass(60)
  for (const [hours, time] of [
    [-2, '02:00'],
    [24, '03:00'],
    [-24, '04:00'],
  ] as const) {
    setBy(hours)
    // 61 seconds, as the second in which the phone's clock is changed isn't counted.
    await pass(61)
    expect(shown(), `set by ${hours} hours`).toBe(time)
  }
  // Unmounting stops the ticking, so the next change of the system time happens while nothing
  // watches the clock.
  await show(false)
  setBy(-2)
  await show(true)
  await pass(30)
  expect(shown()).toBe('04:30')
  // The phone sleeps for an hour, which counts as playing time.
  setBy(1)
  await pass(1)
  // 4:30 plus the hour asleep plus one second. Unlike the jump of 24 hours above, one hour forward
  // is counted.
  expect(shown()).toBe('1:04:31')
  await act(async () => root.unmount())
  vi.useRealTimers()
})
