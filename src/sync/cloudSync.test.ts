/*
 * Checks the pure decisions behind syncing: retry delays, pending deletes, what to send, time
 * stamps and items made signed out. The cases use fixed times and plain lists, so neither a
 * backend nor the real clock is involved. Most of them probe ties, unreadable times and ids that
 * one side lacks, where a wrong comparison would lose or revive an item.
 */
import { describe, expect, test } from 'vitest'
import {
  addPending,
  anonDecision,
  answerAnon,
  declinedIds,
  dropPending,
  heldBy,
  type PendingDelete,
  type PulledRow,
  pendingHolds,
  pendingToFlush,
  readPending,
  stampAfter,
  storeDeclined,
  syncRetryDelay,
  unsent,
} from './cloudSync'

/**
 * This is the form that toISOString returns, so the results of stampAfter can be compared as text.
 */
const at = (time: string) => `2026-01-01T${time}:00.000Z`
const row = (id: string, time: string, deleted = false): PulledRow => ({
  id,
  data: { updatedAt: at(time) },
  updated_at: at(time),
  deleted,
})

// NaN and negative attempts count as 0, fractions are cut off (2.7 becomes 2), and attempts past
// the end keep the last delay.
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

describe('a pending delete', () => {
  // In the locked cases the delete at 10:10 is later than the copy of 10:05, so only `from`
  // decides. The time 'soon' parses to NaN, which fails even against a copy without a time.
  test.each<[string, Partial<PendingDelete>, object | undefined, boolean]>([
    ['at the time of the copy', { at: at('10:00') }, { updatedAt: at('10:00') }, true],
    ['before the copy was edited', { at: at('10:00') }, { updatedAt: at('10:01') }, false],
    ['of a copy without a time', { at: at('10:00') }, undefined, true],
    ['with a time that is none', { at: 'soon' }, {}, false],
    [
      'of an older version of a locked copy',
      { at: at('10:10'), from: at('10:00') },
      { locked: true, updatedAt: at('10:05') },
      false,
    ],
    [
      'of the version that is locked',
      { at: at('10:10'), from: at('10:05') },
      { locked: true, updatedAt: at('10:05') },
      true,
    ],
    [
      'of a locked copy, from no known version',
      { at: at('10:10') },
      { locked: true, updatedAt: at('10:05') },
      false,
    ],
  ])('%s', (_, entry, copy, holds) => {
    expect(pendingHolds({ id: 'a', at: '', ...entry }, copy)).toBe(holds)
  })

  test('is sent, dropped or outweighed after a pull', () => {
    const pending = ['local', 'missing', 'deleted', 'older', 'newer'].map((id) => ({ id, at: at('10:00') }))
    const rows = [
      row('local', '09:00', true),
      row('deleted', '09:00', true),
      row('older', '10:00'),
      row('newer', '10:01'),
    ]
    // A local item wins even over a deleted row. The tie at 10:00 goes to the deletion, while the
    // copy of 10:01 outweighs it.
    expect(pendingToFlush(rows, pending, [{ id: 'local' }])).toEqual({
      tombstone: [pending[3]],
      won: ['local', 'newer'],
      gone: ['missing', 'deleted'],
    })
    expect(rows.map((pulled) => heldBy(pending, pulled)?.id)).toEqual([
      undefined,
      undefined,
      'older',
      undefined,
    ])
  })

  test('the list tells by its identity whether anything was dropped', () => {
    const list = [
      { id: 'a', at: '1' },
      { id: 'b', at: '1' },
    ]
    // Only toBe can tell the same list from an equal copy.
    expect(dropPending(list, ['c'])).toBe(list)
    expect(dropPending(list, ['a'])).toEqual([list[1]])
    // A second delete of an id replaces the first and moves to the end.
    expect(addPending(list, { id: 'a', at: '2' })).toEqual([list[1], { id: 'a', at: '2' }])
  })

  // Bad entries are dropped singly, so one of four remains; a text that isn't an array gives an
  // empty list.
  test.each([
    ['[{"id":"a","at":"1"},{"id":7,"at":"1"},null,{"id":"b","at":"1","from":2}]', 1],
    ['{"id":"a","at":"1"}', 0],
    ['not json', 0],
    [null, 0],
  ])('%s holds %i', (text, count) => {
    expect(readPending(text)).toHaveLength(count)
  })
})

test('only what is newer than the version last seen is sent', () => {
  // The item 'odd' has the same unreadable time on both sides; equal texts count as seen before
  // any times are compared.
  const seen = new Map([
    ['same', at('10:00')],
    ['older', at('10:00')],
    ['newer', at('10:00')],
    ['odd', 'soon'],
  ])
  const items = [
    { id: 'same', updatedAt: at('10:00') },
    { id: 'older', updatedAt: at('09:59') },
    { id: 'newer', updatedAt: at('10:01') },
    { id: 'odd', updatedAt: 'soon' },
    { id: 'new' },
  ]
  expect(unsent(items, seen).map(({ id }) => id)).toEqual(['newer', 'new'])
})

test('a change is stamped after the version it changes, also by a clock that is behind', () => {
  const now = Date.parse(at('10:00'))
  expect(stampAfter(at('09:00'), now)).toBe(at('10:00'))
  // The version is an hour ahead of the clock, so the stamp is that version plus 1 ms.
  expect(stampAfter(at('11:00'), now)).toBe('2026-01-01T11:00:00.001Z')
})

describe('items made signed out', () => {
  const items = ['a', 'b', 'c', 'd', 'e', 'f'].map((id) => ({ id, name: id === 'b' ? undefined : id }))

  test('join an empty account, and are offered to any other', () => {
    const declined = new Set(['a'])
    expect(anonDecision(0, items, declined)).toEqual({
      kind: 'adopt',
      take: items.slice(1),
      stay: [items[0]],
    })
    // Nothing is declined here, so all six count, but only the first four are named.
    expect(anonDecision(3, items, new Set())).toEqual({
      kind: 'offer',
      offer: { count: 6, names: ['a', 'Untitled', 'c', 'd'] },
    })
    expect(anonDecision(0, items.slice(0, 1), declined)).toEqual({ kind: 'none' })
  })

  test('yes adds those that the account lacks; no is remembered once', () => {
    // Item a was declined and stays; b is already in the account, so it is neither added nor kept;
    // c to f are added.
    const yes = answerAnon(true, items, new Set(['a']), new Set(['b']))
    expect([yes.add, yes.stay]).toEqual([items.slice(2), [items[0]]])
    const no = answerAnon(false, items, new Set(['a']), new Set())
    expect([no.add, no.stay]).toEqual([[], items])
    // The second no finds nothing open, so the stored ids don't double.
    const again = answerAnon(false, items, declinedIds(storeDeclined(no.declined)), new Set())
    expect(storeDeclined(again.declined)).toBe('["a","b","c","d","e","f"]')
  })
})
