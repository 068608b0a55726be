/*
 * Checks baseSizeText against pairs of a printed size and the text expected for it.
 */
import { expect, test } from 'vitest'
import { baseSizeText } from './baseSizes'

// No pattern fits the last row, so it must come back exactly as printed, with its double space.
test.each([
  ['32mm', '32mm'],
  [' 75  x 25mm ', '75 x 25mm'],
  ['120 x 92mm FLYING base', '120 x 92mm flying base'],
  ['60 x 35.5 mm Oval Base', '60 x 35.5 mm oval base'],
  ['Use model', 'As supplied with the model'],
  ['HULL', 'Hull'],
  ['32mm (nob on 40mm)', '32mm (Nob on 40mm)'],
  ['32mm (Ammo Runt 25mm)', '32mm (Ammo Runt 25mm)'],
  ['Large flying base (Nob on 40mm) (see the box)', 'Large flying base (Nob on 40mm) (see the box)'],
  ['about  32mm', 'about  32mm'],
])('the base size %s is shown in the app’s words', (printed, shown) => {
  expect(baseSizeText(printed)).toBe(shown)
})
