import { expect, test } from 'vitest'
import { figureRoom, fittedFigureSize } from './figures'
import { datasheetLink } from './sheetLinks'

test.each([
  ['fits', '24"', 60, 19, undefined],
  ['before its cell is measured', 'D6+3', 0, 19, undefined],
  ['takes the largest size that fits', 'D6+3', 42, 19, 16],
  ['never gets too small to read', 'D6+3', 10, 19, 10],
  ['may break at a space', 'Melee 12"', 60, 19, undefined],
])('a figure %s', (_, text, room, size, fitted) => {
  expect(fittedFigureSize(text, room, size)).toBe(fitted)
  if (fitted && fitted > 10) {
    expect([fitted, fitted + 1].map((tried) => figureRoom(text, tried) <= room)).toEqual([true, false])
  }
})

test('a link names faction and unit in two parts, and units of the player’s own have none', () => {
  const link = (faction: string, unit: string) => datasheetLink(faction, unit, 'https://app.example')
  expect(link('orks', 'boyz')).toBe('https://app.example/d/orks/boyz')
  expect(link('a/b', 'é c')).toBe('https://app.example/d/a%2Fb/%C3%A9%20c')
  expect([link('', 'boyz'), link('orks', 'crucible:1'), datasheetLink('orks', 'boyz', '')]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
})
