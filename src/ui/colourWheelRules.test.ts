import { expect, test } from 'vitest'
import { barValue, wheelColour } from './colourWheelRules'

test('the centre is white, and beyond the rim the colour is full', () => {
  expect(wheelColour(116, 116, 232)).toEqual({ h: 0, s: 0 })
  expect(wheelColour(232, 232, 232)).toEqual({ h: 45, s: 1 })
  expect(wheelColour(116, 12, 232)).toEqual({ h: 270, s: 104 / 116 })
})

test('the bar ends at a quarter and at full brightness', () => {
  expect([-20, 50, 130].map((x) => barValue(x, 100))).toEqual([0.25, 0.625, 1])
})
