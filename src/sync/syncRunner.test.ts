/*
 * Runs the sync runner on a store whose steps only log their calls, under a fake clock, and checks
 * when a sync starts, repeats or is dropped. Tests steer a run through two variables that the
 * steps read when called: `answer` decides what a pull yields, and `settled` what both kinds of
 * push resolve to. The mocked platform modules hand their listeners to `foreground` and `network`,
 * so that a test can trigger these events itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createSyncRunner, type SyncRunner, type SyncSteps } from './syncRunner'

const foreground = vi.hoisted(() => ({ come: () => {} }))
vi.mock('@/platform/appState', () => ({
  onAppActivity: (listener: (activity: string) => void) => {
    foreground.come = () => listener('active')
    return () => {}
  },
}))
const network = vi.hoisted(() => ({ come: () => {} }))
vi.mock('@/platform/network', () => ({
  onNetworkReturn(listener: () => void) {
    network.come = listener
    return () => {}
  },
}))

let log: string[]
let answer: (userId: string) => Promise<string | null>
let runner: SyncRunner
let settled: boolean

beforeEach(() => {
  vi.useFakeTimers({ now: 1e12 })
  log = []
  settled = true
  answer = async (userId) => `rows of ${userId}`
  const store: SyncSteps<string, string> = {
    pull(userId) {
      log.push(`pull ${userId}`)
      return answer(userId)
    },
    merge(_, pulled) {
      log.push(`merge ${pulled}`)
      return pulled
    },
    async push() {
      log.push('push')
      return settled
    },
    async pushChanges(userId) {
      log.push(`changes ${userId}`)
      return settled
    },
  }
  // The fake clock has to be installed by now, since the runner sets timers and compares times
  // with `Date.now()`.
  runner = createSyncRunner(store)
})
afterEach(() => {
  runner.stop()
  vi.useRealTimers()
})

test('a failed read of the backend is repeated after 5, 15, 60, 300 and 300 s', async () => {
  answer = async () => null
  const times: number[] = []
  const start = Date.now()
  const pull = answer
  answer = (userId) => {
    times.push((Date.now() - start) / 1000)
    return pull(userId)
  }
  // The waits add up to 5, 5 + 15 = 20, 20 + 60 = 80, 80 + 300 = 380 and 680 s. The next read
  // would come at 980 s, after the 700 s that pass here.
  runner.setUser('ann')
  await vi.advanceTimersByTimeAsync(700_000)
  expect(times).toEqual([0, 5, 20, 80, 380, 680])
  expect(runner.isSynced('ann')).toBe(false)
})

test('a pull that is overtaken by another user’s sign-in is neither merged nor retried', async () => {
  let late = (_: string | null) => {}
  answer = () => new Promise((resolve) => (late = resolve))
  runner.setUser('ann')
  // `setUser` calls `pull` before it returns, so `late` already resolves ann's pull here.
  const first = late
  answer = async () => 'rows of bob'
  runner.setUser('bob')
  first('rows of ann')
  await vi.advanceTimersByTimeAsync(400_000)
  expect(log).toEqual(['pull ann', 'pull bob', 'merge rows of bob', 'push'])
})

test('changes are sent 1200 ms after the last one, once the store is synced', async () => {
  runner.changed()
  runner.setUser('ann')
  await vi.advanceTimersByTimeAsync(0)
  log = []
  runner.changed()
  await vi.advanceTimersByTimeAsync(1000)
  // Restarts the wait, of which 200 ms were left.
  runner.changed()
  await vi.advanceTimersByTimeAsync(1199)
  expect(log).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(log).toEqual(['changes ann'])
})

test('returning to the app reads the cloud again if the last pull is 30 s old or the clock has been set back', async () => {
  runner.setUser('ann')
  await vi.advanceTimersByTimeAsync(29_999)
  foreground.come()
  await vi.advanceTimersByTimeAsync(1)
  expect(log).toHaveLength(3)
  foreground.come()
  await vi.advanceTimersByTimeAsync(0)
  expect(log).toHaveLength(6)
  vi.setSystemTime(Date.now() - 3_600_000)
  foreground.come()
  await vi.advanceTimersByTimeAsync(0)
  expect(log).toHaveLength(9)
})

test('changes that the cloud did not accept are sent again automatically, after another pull', async () => {
  runner.setUser('ann')
  await vi.advanceTimersByTimeAsync(0)
  log = []
  settled = false
  runner.changed()
  await vi.advanceTimersByTimeAsync(1200)
  expect(log).toEqual(['changes ann', 'pull ann', 'merge rows of ann', 'push'])
  settled = true
  await vi.advanceTimersByTimeAsync(5000)
  // The four steps above plus the pull, merge and push of the retry, which settles and so ends the
  // retries.
  expect(log).toHaveLength(7)
  await vi.advanceTimersByTimeAsync(600_000)
  expect(log).toHaveLength(7)
})

test('a sync starts as soon as the network is back, without waiting for the retry timer', async () => {
  answer = async () => null
  runner.setUser('ann')
  await vi.advanceTimersByTimeAsync(100_000)
  log = []
  // Reads have failed at 0, 5, 20 and 80 s, so the timer alone would wait until 380 s. The pull
  // starts within this call, without any time passing.
  network.come()
  expect(log).toEqual(['pull ann'])
})
