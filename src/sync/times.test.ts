/*
 * Checks how long a retry waits for a given attempt, and that edits and deletions get times in the
 * right order.
 */
import { expect, test, vi } from 'vitest'
import { deletionOf } from './pendingDeletes'
import { editTimeLaterThan, syncRetryDelay } from './times'

test.each([
  [0, 5000],
  [-1, 5000],
  [Number.NaN, 5000],
  [2.7, 60_000],
  [3, 300_000],
  [100, 300_000],
])('the retry after attempt %d waits %i ms', (attempt, delay) => {
  expect(syncRetryDelay(attempt)).toBe(delay)
})

test('a change is stamped after the version it changes, and after that version’s deletion, even if the clock is behind', () => {
  vi.setSystemTime('2026-01-01T10:00:00.000Z')
  expect(editTimeLaterThan('2026-01-01T09:00:00.000Z')).toBe('2026-01-01T10:00:00.000Z')
  const updatedAt = '2026-01-01T11:00:00.000Z'
  const deletion = deletionOf({ id: 'i', updatedAt }).at
  expect(deletion).toBe('2026-01-01T11:00:00.001Z')
  // The deletion adds 1 ms and an edit at least 2, so the edit is later whatever its random part
  // is.
  expect(editTimeLaterThan(updatedAt) > deletion).toBe(true)
  vi.useRealTimers()
})
