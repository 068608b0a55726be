import { expect, test } from 'vitest'
import { readStratagemView } from './sheetPrefs'

test.each([
  ['without its second half', '{"order":"phase"}', { order: 'phase', together: false }],
  ['that is null', 'null', { order: 'turn', together: false }],
])('a stored stratagem setting %s is completed with the defaults', (_, text, view) => {
  expect(readStratagemView(text)).toEqual(view)
})
