/*
 * Checks that accents are darkened for contrast, that red ones are recognised, and that colours
 * survive conversion, including input that isn't a hex colour.
 */
import { expect, test } from 'vitest'
import { accentForBackground, accentReadsAsRed, contrastRatio, hexToHsv, hexToRgba, hsvToHex } from './colour'
import { FactionList } from './factionThemes'

// In the unreachable case the last step wins: factor 0.2 and gain 2.2 turn 255 into 82, hex 52,
// and 0 stays 0.
test.each([
  ['raised in its first sufficient step', '#37C6E8', '#EDF1F6', 6, '#00637D'],
  ['no step reaches the target', '#FFFF00', '#FFFFFF', 21, '#525200'],
  ['readable already', '#0a0a0a', '#EDF1F6', 6, '#0a0a0a'],
  ['not a colour', 'blue', '#EDF1F6', 6, 'blue'],
])(
  'an accent is darkened until it is readable on its background: %s',
  (_, colour, background, target, expected) => {
    expect(accentForBackground(colour, background, target)).toBe(expected)
  },
)

test('a grey stays grey when it is darkened', () => {
  // The back-reference demands three equal channels.
  expect(accentForBackground('#FFFFFF', '#EDF1F6', 6)).toMatch(/^#(..)\1\1$/)
})

test('accents that look red are recognised, as they would read as a loss', () => {
  // The ids are expected in the order of `FactionList`.
  expect(FactionList.filter((theme) => accentReadsAsRed(theme.accent)).map((theme) => theme.id)).toEqual([
    'adepta-sororitas',
    'adeptus-mechanicus',
    'blood-angels',
    'chaos-knights',
    'chaos-space-marines',
    'world-eaters',
  ])
  // #FF5500 has a hue of exactly 20, the inclusive limit; #C7CDD6 is too unsaturated.
  expect(['#FF5500', '#C7CDD6', 'black'].map(accentReadsAsRed)).toEqual([true, false, false])
})

test('colours are converted between hex, RGBA and HSV', () => {
  expect(hexToRgba('#37c6e8', 0.16)).toBe('rgba(55, 198, 232, 0.16)')
  expect(hexToRgba('blue', 0.5)).toBe('blue')
  expect(contrastRatio('#000000', '#FFFFFF')).toBeCloseTo(21)
  expect(hexToHsv('none')).toEqual({ h: 190, s: 0.75, v: 0.9 })
  for (const colour of ['#37C6E8', '#FF0055', '#12AB34', '#7F00FF', '#808080', '#000000']) {
    const { h, s, v } = hexToHsv(colour)
    // The samples are upper case because `hsvToHex` returns upper case.
    expect(hsvToHex(h, s, v)).toBe(colour)
  }
})
