/*
 * Pins down how undo steps are grouped, hashed, stored and restored. Saving and loading are
 * checked as a pair: a saved text has to give back the earlier values when it is read with the
 * same current value and head. Several expectations depend on the limits in the tested module, so
 * changing a limit there means changing the data here.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createUndoHistory, loadUndo, saveUndo, sessionHead } from './undoHistory'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

test('all changes made by one event are a single undo step, and the oldest steps are dropped first', () => {
  const history = createUndoHistory<{ n: number }>(2)
  // The second push of each round falls into the same event and is ignored. Advancing the clock
  // fires the timer that lets the next push through. With room for two, 1 is dropped.
  for (const n of [1, 2, 3]) {
    history.push({ n })
    history.push({ n: n + 100 })
    vi.advanceTimersByTime(1)
  }
  expect(history.list()).toEqual([{ n: 2 }, { n: 3 }])
})

test('a text always has the same hash, even if parts of it come from the cache', () => {
  expect(['', 'abc'].map(sessionHead)).toEqual(['0:ztntfp', '3:7aigaz'])
  // Long enough for three chunks of 4096, 4096 and 808 characters, so the text with "!" reuses two
  // hashes and computes only the third.
  const long = 'é'.repeat(9000)
  const [whole, ended, again] = [long, `${long}!`, long].map(sessionHead)
  // Replaces the cached text, so that the next call has to hash every chunk afresh.
  sessionHead('')
  expect([again, sessionHead(`${long}!`)]).toEqual([whole, ended])
})

const rows = Array.from({ length: 12 }, (_, id) => ({ id }))
/**
 * Unchanged rows stay the same objects, because elements are compared by identity. Nine changed
 * rows are one more than may be patched singly.
 */
const changed = (count: number) => rows.map((row, at) => (at < count ? { ...row, undone: true } : row))

test.each<[string, object, object, object]>([
  [
    'one row added',
    { round: 2, log: rows },
    { round: 3, log: [...rows, {}] },
    { set: { round: 2 }, cut: { log: 12 } },
  ],
  [
    'one row changed',
    { log: rows },
    { log: changed(1) },
    { cut: { log: 12 }, at: { log: { 0: { id: 0 } } } },
  ],
  ['many rows changed', { log: rows }, { log: changed(9) }, { set: { log: rows } }],
  ['a shorter list', { log: rows }, { log: [] }, { set: { log: rows } }],
  ['a new field', {}, { conceded: 'me' }, { drop: ['conceded'] }],
])('an undo step stores only what has changed: %s', (_, older, newer, step) => {
  const text = saveUndo([older], newer, 'h')
  expect(JSON.parse(text)).toEqual({ v: 1, head: 'h', steps: [step] })
  expect(loadUndo(text, newer, 'h')).toEqual([older])
  expect(loadUndo(text, newer, 'other')).toEqual([])
})

test('if the undo steps exceed the storage budget, the newest are kept', () => {
  const entries = [1, 2, 3].map((n) => ({ n }))
  // Each step, such as {"set":{"n":3}}, takes 15 characters plus one for the comma. Two would need
  // 32, over the budget of 30.
  expect(loadUndo(saveUndo(entries, { n: 4 }, 'h', 30), { n: 4 }, 'h')).toEqual([{ n: 3 }])
})

test.each([
  { cut: { log: 13 } },
  { cut: { log: 0.5 } },
  { cut: { log: 2 }, at: { log: { 2: {} } } },
  { at: { log: { 0: {} } } },
  null,
])('loading stored undo steps stops at the first one that can’t be applied: %j', (step) => {
  // The step before the bad one still counts, while the valid one after it must not be reached, or
  // n would become 0.
  const text = JSON.stringify({ v: 1, head: 'h', steps: [{ set: { n: 1 } }, step, { set: { n: 0 } }] })
  expect(loadUndo(text, { n: 2, log: rows }, 'h')).toEqual([{ n: 1, log: rows }])
})
