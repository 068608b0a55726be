/*
 * Checks that toggling stores only deviations from a group's default, so undoing one leaves no
 * entry behind.
 */
import { expect, test } from 'vitest'
import { isFoldOpen, type ToggledGroups, toggleFold } from './folds'

test('a group that is toggled twice is back at its default, whatever the default', () => {
  const none: ToggledGroups = new Map()
  for (const openByDefault of [true, false]) {
    const once = toggleFold(none, 'Legends', openByDefault)
    expect(isFoldOpen(once, 'Legends', openByDefault)).toBe(!openByDefault)
    // The entry records the default that was left. Under the opposite default it no longer
    // matches, and the group simply follows that default.
    expect(isFoldOpen(once, 'Legends', !openByDefault)).toBe(!openByDefault)
    expect(toggleFold(once, 'Legends', openByDefault).size).toBe(0)
  }
})
