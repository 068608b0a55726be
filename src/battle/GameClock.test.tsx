// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { startClock } from './clockStore'
import { GameClock } from './GameClock'

vi.mock('./ClockLimit', () => ({ ClockLimit: () => null }))

test('the time goes on where the phone’s own clock is set back, also while the battle is closed', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  const side = { name: 'Ann', accent: '#fff' }
  const clock = <GameClock battle="b" activeTurn="me" at="1" sides={{ me: side, opponent: side }} />
  const show = (isShown: boolean) => act(async () => root.render(isShown && clock))
  const pass = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000))
  const setBack = () => vi.setSystemTime(Date.now() - 7_200_000)
  const shown = () => /\d\d:\d\d/.exec(place.textContent!)![0]

  await show(true)
  await act(async () => startClock('b', 'me'))
  await pass(60)
  setBack()
  // The second in which that happens is not counted.
  await pass(61)
  expect(shown()).toBe('02:00')
  await show(false)
  setBack()
  await show(true)
  await pass(31)
  expect(shown()).toBe('00:30')
  await act(async () => root.unmount())
  vi.useRealTimers()
})
