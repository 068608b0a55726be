/*
 * Checks cutting against estimated widths, so no font is needed.
 */
import { expect, test } from 'vitest'
import { fittedText, textWidth } from './pictureText'

test('names that are too long for the picture are cut', () => {
  expect(fittedText('Ana', 322, 20, { bold: true })).toBe('Ana')
  const cut = fittedText('The Very Long Name Of A Player', 200, 20, { bold: true })
  expect(cut).toBe('The Very Long Na…')
  expect(textWidth(cut, 20, { bold: true })).toBeLessThanOrEqual(200)
  // One character always stays, although "W…" comes to about 28.4 at size 20.
  expect(fittedText('Wide', 1, 20)).toBe('W…')
})
