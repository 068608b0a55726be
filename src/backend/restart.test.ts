/*
 * Checks the order of a restart's steps with fake timers: each mocked step adds its name to
 * `done`, which is emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { restartApp } from './restart'

/**
 * Vitest moves `vi.mock` above the imports, so the variables that its factories use have to be
 * hoisted too.
 */
const { done, reload } = vi.hoisted(() => ({ done: [] as string[], reload: vi.fn<() => Promise<void>>() }))

vi.mock('@/platform/reload', () => ({ reloadApp: reload }))
vi.mock('@/backend/client', () => ({
  backend: {
    auth: {
      stopAutoRefresh: async () => {
        done.push('stop')
        // The rejection shows that a failed stop doesn't keep the app from reloading.
        throw new Error('no session')
      },
      startAutoRefresh: async () => void done.push('start'),
    },
  },
}))

beforeEach(() => {
  vi.useFakeTimers()
  done.length = 0
  reload.mockImplementation(async () => void done.push('reload'))
})

test('the token refresh stops before the reload', async () => {
  restartApp()
  await vi.advanceTimersByTimeAsync(249)
  expect(done).toEqual(['stop'])
  await vi.advanceTimersByTimeAsync(1000)
  expect(done).toEqual(['stop', 'reload'])
})

test.each([
  ['fails', () => Promise.reject(new Error('no reload'))],
  ['does nothing', () => Promise.resolve()],
])('if a reload %s, the session is still refreshed', async (_, attempt) => {
  reload.mockImplementation(attempt)
  const restarted = restartApp()
  // The pause of 250 ms plus the 5000 ms for the reload: only then does a reload that did nothing
  // count as failed.
  await vi.advanceTimersByTimeAsync(5250)
  await restarted
  expect(done).toEqual(['stop', 'start'])
})
