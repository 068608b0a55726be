import { expect, test } from 'vitest'
import { phaseWindowsFromText } from './phases'

test.each([
  ['Once per battle, in your Command and Movement phase.', 'command your, movement your'],
  ['In the Shooting or Fight phase', 'shooting either, fight either'],
  ["During your Movement phase or your opponent's Charge phase, do.", 'movement your, charge opponent'],
  ["In your Fight phase or your opponent's Fight phase, or your Charge phase.", 'fight either, charge your'],
  ["During your Movement phase or your opponent's Movement phase", ''],
  ['In your Shooting phase. Or your Fight phase.', ''],
  ['When a unit dies in your Shooting or Fight phase', ''],
])('the phases with which a rule opens: %s', (text, windows) => {
  expect(
    phaseWindowsFromText(text)
      .map(({ phase, turn }) => `${phase} ${turn}`)
      .join(', '),
  ).toBe(windows)
})
