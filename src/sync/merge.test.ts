/*
 * Checks which items `unsent` picks by comparing their times with the versions last seen.
 */
import { expect, test } from 'vitest'
import { unsent } from './merge'

const at = (time: string) => `2026-01-01T${time}:00.000Z`

test('only what is newer than the version last seen is sent', () => {
  const seen = new Map([
    ['same', at('10:00')],
    ['older', at('10:00')],
    ['newer', at('10:00')],
    ['odd', 'soon'],
  ])
  // `new` has no time and no seen version, yet is sent; `odd` has an unreadable time and isn't.
  const items = [
    { id: 'same', updatedAt: at('10:00') },
    { id: 'older', updatedAt: at('09:59') },
    { id: 'newer', updatedAt: at('10:01') },
    { id: 'odd', updatedAt: 'soon' },
    { id: 'new' },
  ]
  expect(unsent(items, seen).map(({ id }) => id)).toEqual(['newer', 'new'])
})
