/*
 * Drives the clock through starting, a message from another window, ticking and leaving the app,
 * and compares the clock in memory with its stored text. The tests share the module's single clock
 * and one storage, so their order matters: the third needs the clock that the second leaves
 * running.
 */
import { expect, test, vi } from 'vitest'
import { storage } from '@/platform/testing/storage'
import { currentClock, followPhase, hydrateClock, startClock, tickClock } from './clockStore'

/**
 * Hoisted because the mock factory below needs this array as soon as `clockStore` registers its
 * listener on import.
 */
const leave = vi.hoisted(() => [] as ((activity: string) => void)[])
vi.mock('@/platform/appState', () => ({ onAppActivity: (listener: () => void) => leave.push(listener) }))

const KEY = 'quorvel.battleClock.v1'

test('a stored clock that could not be read at first keeps its times when the player starts it', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const stored = JSON.stringify({ battle: 'b', used: { me: 60_000, opponent: 0 } })
  storage.texts.set(KEY, stored)
  storage.fail = true
  await hydrateClock()
  storage.fail = false
  expect(storage.texts.get(KEY)).toBe(stored)
  // Starting the clock reads the stored clock again.
  startClock('b', 'opponent')
  // The start is stored only after the repeated read has merged the stored minute into the new
  // clock.
  await vi.waitFor(() => expect(storage.texts.get(KEY)).toContain('"running":"opponent"'))
  expect(currentClock()).toMatchObject({ running: 'opponent', used: { me: 60_000 } })
})

test('a clock that was started in another window also runs in this one', async () => {
  const clock = { battle: 'c', used: { me: 60_000, opponent: 0 }, running: 'me', since: Date.now(), at: '1' }
  const other = new BroadcastChannel('quorvel')
  other.postMessage({ store: KEY, clock })
  await vi.waitFor(() => expect(currentClock()).toEqual(clock))
  other.close()
  followPhase('c', '2', 'opponent')
  await vi.waitFor(() => expect(storage.texts.get(KEY)).toContain('"running":"opponent"'))
  expect(currentClock()?.used.me).toBeGreaterThanOrEqual(60_000)
})

test('a window that the browser had frozen since yesterday doesn’t overwrite today’s clock', async () => {
  const yesterday = Date.now()
  vi.useFakeTimers({ now: yesterday + 24 * 3_600_000 })
  tickClock()
  await vi.advanceTimersByTimeAsync(1000)
  // The tick changes only the clock in memory, so the stored `since` still dates from before the
  // one-day jump.
  expect(JSON.parse(storage.texts.get(KEY)!).since).toBeLessThanOrEqual(yesterday)
  vi.useRealTimers()
})

test('the time of a running turn is kept when the app is left, even if the battle goes on another day', async () => {
  vi.useFakeTimers()
  startClock('d', 'me')
  await vi.advanceTimersByTimeAsync(20 * 60_000)
  // Any activity other than 'active' makes the store settle and save a running clock.
  for (const hear of leave) hear('background')
  await vi.advanceTimersByTimeAsync(1000)
  expect(JSON.parse(storage.texts.get(KEY)!).used).toEqual({ me: 20 * 60_000, opponent: 0 })
  vi.useRealTimers()
})
