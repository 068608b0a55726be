import { expect, test } from 'vitest'
import { type Folds, isFoldOpen, toggleFold } from './folds'

test('a group flipped twice stands at its default again, whatever the default', () => {
  const none: Folds = new Map()
  for (const openByDefault of [true, false]) {
    const once = toggleFold(none, 'Legends', openByDefault)
    expect(isFoldOpen(once, 'Legends', openByDefault)).toBe(!openByDefault)
    expect(isFoldOpen(once, 'Legends', !openByDefault)).toBe(!openByDefault)
    expect(toggleFold(once, 'Legends', openByDefault).size).toBe(0)
  }
})
