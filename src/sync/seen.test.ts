/*
 * Checks which items count as unsent, and which ids count as those of a separately kept version.
 */
import { expect, test } from 'vitest'
import { conflictCopyId, isConflictCopyId, unsentItems } from './seen'

const at = (time: string) => `2026-01-01T${time}:00.000Z`

test('only items newer than the version last seen in the cloud are sent', () => {
  const seen = new Map([
    ['same', { version: at('10:00') }],
    ['older', { version: at('10:00') }],
    ['newer', { version: at('10:00') }],
    ['unanswered', { sent: at('10:00') }],
    ['odd', { version: 'soon' }],
  ])
  const items = [
    { id: 'same', updatedAt: at('10:00') },
    { id: 'older', updatedAt: at('09:59') },
    { id: 'newer', updatedAt: at('10:01') },
    { id: 'unanswered', updatedAt: at('10:00') },
    { id: 'odd', updatedAt: 'soon' },
    { id: 'new' },
  ]
  // 'unanswered' goes out again because only `version` counts, not `sent`. 'odd' stays, since its
  // unreadable time is the same text as the known one.
  expect(unsentItems(items, seen).map(({ id }) => id)).toEqual(['newer', 'unanswered', 'new'])
})

test('a version kept as a separate copy is recognised by its id, even if an older app made the id from its time alone', () => {
  const item = { id: 'a', name: 'one', updatedAt: at('10:00') }
  // Without the checksum this is just the beginning of today's id, while another name at the same
  // time changes the checksum.
  const ofItsTime = `a-${Date.parse(item.updatedAt).toString(36)}`
  const ids = [conflictCopyId(item), ofItsTime, conflictCopyId({ ...item, name: 'other' }), 'a', 'a-b']
  expect(ids.map((id) => isConflictCopyId(id, item))).toEqual([true, true, false, false, false])
})
