/*
 * Checks how pending deletions are weighed against the cloud's copies, planned after a pull, kept
 * in their list and read from stored text. The times all fall on one day, so the cases differ only
 * in the order of deletion, edit and deleted version.
 */
import { describe, expect, test } from 'vitest'
import { addPending, dropPending, heldBy, pendingHolds, pendingToFlush, readPending } from './pendingDeletes'
import type { PendingDelete, PulledRow } from './records'

const at = (time: string) => `2026-01-01T${time}:00.000Z`
const row = (id: string, time: string, deleted = false): PulledRow => ({
  id,
  data: { updatedAt: at(time) },
  updated_at: at(time),
  deleted,
})

describe('pending deletions', () => {
  // For a locked copy, `from` decides as well as `at`: a deletion at 10:10 of the version from
  // 10:00 loses to a copy from 10:05, although it was made later, while `from` 10:05 matches the
  // copy and wins.
  test.each<[string, Partial<PendingDelete>, object | undefined, boolean]>([
    ['at the time of the copy', { at: at('10:00') }, { updatedAt: at('10:00') }, true],
    ['before the copy was edited', { at: at('10:00') }, { updatedAt: at('10:01') }, false],
    ['of a copy without a time', { at: at('10:00') }, undefined, true],
    ['with an invalid time', { at: 'soon' }, {}, false],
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
  ])(
    'a deletion wins against the cloud’s copy, unless that was edited later or is a locked version that the deleting device hadn’t seen: %s',
    (_, entry, copy, holds) => {
      expect(pendingHolds({ id: 'a', at: '', ...entry }, copy)).toBe(holds)
    },
  )

  test('after a pull, a deletion is only sent if the cloud still has the item, and no newer version of it', () => {
    // `local` is among the remaining items, which counts before its deleted row, so it ends up in
    // `won`. `older` ties with its deletion at 10:00, and a tie goes to the deletion.
    const pending = ['local', 'missing', 'deleted', 'older', 'newer'].map((id) => ({ id, at: at('10:00') }))
    const rows = [
      row('local', '09:00', true),
      row('deleted', '09:00', true),
      row('older', '10:00'),
      row('newer', '10:01'),
    ]
    expect(pendingToFlush(rows, pending, [{ id: 'local' }])).toEqual({
      tombstone: [pending[3]],
      won: ['local', 'newer'],
      gone: ['missing', 'deleted'],
    })
    // The results follow the order of `rows`: rows that are already deleted are never held back,
    // and `newer` from 10:01 beats its deletion.
    expect(rows.map((pulled) => heldBy(pending, pulled)?.id)).toEqual([
      undefined,
      undefined,
      'older',
      undefined,
    ])
  })

  test('the list of deletions stays the same array if nothing is dropped', () => {
    const list = [
      { id: 'a', at: '1' },
      { id: 'b', at: '1' },
    ]
    expect(dropPending(list, ['c'])).toBe(list)
    expect(dropPending(list, ['a'])).toEqual([list[1]])
    // A second deletion of the same id replaces the first and moves to the end.
    expect(addPending(list, { id: 'a', at: '2' })).toEqual([list[1], { id: 'a', at: '2' }])
  })

  // In the first text, the numeric id, the null and the numeric `from` each disqualify their
  // entry, which leaves one.
  test.each([
    ['[{"id":"a","at":"1"},{"id":7,"at":"1"},null,{"id":"b","at":"1","from":2}]', 1],
    ['{"id":"a","at":"1"}', 0],
    ['not json', 0],
    [null, 0],
  ])('the stored text %s contains %i pending deletes', (text, count) => {
    expect(readPending(text)).toHaveLength(count)
  })
})
