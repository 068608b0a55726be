/*
 * The pause is module state: the last check depends on the failure noted before it.
 */
import { expect, test } from 'vitest'
import { noteChannelFailure, presenceTrackAllowed, TRACK_PAUSE_MS } from './presenceGuard'

test('presence tracking pauses for half an hour if the channel fails soon after it', () => {
  expect([noteChannelFailure(undefined, 9000), noteChannelFailure(0, 9000)]).toEqual([false, false])
  // 9000 - 1000 is exactly the 8000 ms window, which still counts.
  expect(noteChannelFailure(1000, 9000)).toBe(true)
  expect([presenceTrackAllowed(9001), presenceTrackAllowed(9000 + TRACK_PAUSE_MS)]).toEqual([false, true])
})
