/*
 * Checks that cutText drops an emoji, flag or accented letter whole when the limit falls inside
 * it.
 */
import { expect, test } from 'vitest'
import { cutText } from './cutText'

// Lengths count UTF-16 units: a flag takes 4, so a limit of 6 keeps one flag out of two.
test.each([
  ['Orks', 10, 'Orks'],
  ['Speed Freeks', 5, 'Speed'],
  ['ab😀', 3, 'ab'],
  ['ab👩‍🚀', 5, 'ab'],
  ['a👍🏽', 3, 'a'],
  ['🇩🇪🇫🇷', 6, '🇩🇪'],
  ['🇩🇪🇫🇷', 4, '🇩🇪'],
  ['cafe\u0301', 4, 'caf'],
])('“%s”, cut to at most %i code units, is “%s”', (text, max, cut) => {
  expect(cutText(text, max)).toBe(cut)
})
