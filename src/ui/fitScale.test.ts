/*
 * Tests the fitting of a line of text in two layers: first the pure step from one scale to the
 * next, then the whole exchange of measurements with a simulated device. Readings count only if
 * they carry the key of the current state, so the simulation takes a new key for each redraw.
 */
import { expect, test } from 'vitest'
import { type AndroidFit, fitKey, fitReading, fitRebase, newAndroidFit, nextFitScale } from './fitScale'

test.each([
  ['jumps to the proportional size', 1, 300, 200, 0.665],
  ['a hair too wide counts as fitting', 1, 200.04, 200, 1],
  ['shrinks by a whole step at least', 1, 200.06, 200, 0.99],
  ['stops at the floor', 1, 1000, 200, 0.5],
  ['grows back into a wider box', 0.665, 199.5, 260, 0.865],
  ['does not grow for a small difference', 0.665, 199.5, 210, 0.665],
  ['an empty text keeps the scale', 1, 0, 200, 1],
])('a line of text is scaled to fit its box: %s', (_, scale, drawn, box, expected) => {
  // For 300 in a box of 200 the ideal is 0.6667, rounded down to 0.665. In a box of 210 the ideal
  // is 0.7, short of the 0.715 needed to grow.
  expect(nextFitScale({ scale, drawn, box, floor: 0.5, tolerance: 0.05 })).toBe(expected)
})

/**
 * Simulates a device: reports the widths of the text and of its box after each redraw, until the scale no longer
 * changes.
 */
function settle(fit: AndroidFit, natural: number, box: number): { fit: AndroidFit; drawings: number } {
  let state = fit
  // The limit turns a scale that keeps changing into a failure instead of an endless loop.
  for (let drawings = 1; drawings < 20; drawings++) {
    // Both widths belong to the same drawing, so they share the key taken before either is
    // applied.
    const key = fitKey(state)
    state = fitReading(state, { kind: 'box', width: Math.min(box, natural * state.scale), key }, 0.5)
    state = fitReading(state, { kind: 'drawn', width: natural * state.scale, key }, 0.5)
    if (fitKey(state) === key) return { fit: state, drawings }
  }
  throw new Error('never settles')
}

test.each([
  [100, 200, 1, 1],
  [300, 200, 0.665, 2],
  [1000, 200, 0.5, 2],
])('a text %i wide in a box of %i settles at scale %d', (natural, box, scale, drawings) => {
  // The cases share the module's memory of fitted texts: the first stores width 100 for this key,
  // and the later ones start from it until their own drawn width replaces it.
  const result = settle(newAndroidFit('a', 400), natural, box)
  expect(result).toMatchObject({ drawings, fit: { scale, shown: true } })
})

test('after a phone is turned, fitting starts again without hiding the text, and old measurements are dropped', () => {
  const { fit } = settle(newAndroidFit('a', 400), 300, 200)
  expect(fitRebase(fit, 'a', 400)).toBe(fit)
  const turned = fitRebase(fit, 'a', 900)
  expect(turned).toMatchObject({ scale: 1, shown: true })
  // The old key still holds window 400 and scale 0.665, so the reading is dropped and the very
  // same object comes back.
  expect(fitReading(turned, { kind: 'drawn', width: 10, key: fitKey(fit) }, 0.5)).toBe(turned)
  expect(settle(turned, 300, 700).fit.scale).toBe(1)
})
