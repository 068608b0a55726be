import { expect, test, vi } from 'vitest'
import { storage } from '@/platform/testing/storage'
import { currentClock, hydrateClock, startClock } from './clockStore'

const KEY = 'quorvel.battleClock.v1'

test('a clock that could not be read at first keeps the time that was used', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const stored = JSON.stringify({ battle: 'b', used: { me: 60_000, opponent: 0 } })
  storage.texts.set(KEY, stored)
  storage.fail = true
  await hydrateClock()
  storage.fail = false
  expect(storage.texts.get(KEY)).toBe(stored)
  // It is read again as the player starts it.
  startClock('b', 'opponent')
  await vi.waitFor(() => expect(storage.texts.get(KEY)).toContain('"running":"opponent"'))
  expect(currentClock()).toMatchObject({ running: 'opponent', used: { me: 60_000 } })
})
