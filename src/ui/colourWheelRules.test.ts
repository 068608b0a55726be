/*
 * Checks how points and key presses turn into colours, above all at the limits of the wheel and
 * the bar.
 */
import { expect, test } from 'vitest'
import { brightnessAfterSteps, brightnessAt, wheelColour, wheelStep } from './colourWheelRules'

test('the centre of the wheel is white, and points beyond its rim have full saturation', () => {
  expect(wheelColour(116, 116, 232)).toEqual({ h: 0, s: 0 })
  // The corner is about 164 from the centre, beyond the radius of 116, so the saturation is capped
  // at 1.
  expect(wheelColour(232, 232, 232)).toEqual({ h: 45, s: 1 })
  expect(wheelColour(116, 12, 232)).toEqual({ h: 270, s: 104 / 116 })
})

test('the brightness bar goes from a quarter to full brightness', () => {
  expect([-20, 50, 130].map((x) => brightnessAt(x, 100))).toEqual([0.25, 0.625, 1])
})

test('arrow keys go all around the wheel, and stop at its rim and at the ends of the bar', () => {
  expect(wheelStep({ h: 2, s: 0.98, v: 1 }, -1, 1)).toEqual({ h: 357, s: 1 })
  // 0.1 lies before the start of the bar and is raised to 0.25. One step adds 0.05 of the range
  // 0.75, which is 0.0375.
  expect([brightnessAfterSteps(0.1, -1), brightnessAfterSteps(0.25, 1), brightnessAfterSteps(1, 1)]).toEqual([
    0.25, 0.2875, 1,
  ])
})
