import { expect, test } from 'vitest'
import { fitted, textWidth } from './pictureText'

test('names that are too long for the picture are cut', () => {
  expect(fitted('Ana', 322, 20, { bold: true })).toBe('Ana')
  const cut = fitted('The Very Long Name Of A Player', 200, 20, { bold: true })
  expect(cut).toBe('The Very Long Na…')
  expect(textWidth(cut, 20, { bold: true })).toBeLessThanOrEqual(200)
  expect(fitted('Wide', 1, 20)).toBe('W…')
})
