import { expect, test } from 'vitest'
import { FITTED_VIEW, moveView, nearestAllowedView, pinchGripOf, renderScaleFor } from './pinch'

const frame = { width: 300, height: 200 }
const fingers = (...places: number[]) => places.map((pageX) => ({ pageX, pageY: 100 }))

test.each([
  ['spreading', 100, 200, 2, 2],
  ['spreading far', 10, 300, 7.5, 6],
  ['closing', 200, 100, 0.8, 1],
])(
  '%s two fingers zooms within bounds, and letting go settles within narrower ones',
  (_, from, to, live, settled) => {
    const grip = pinchGripOf(fingers(150 - from / 2, 150 + from / 2), FITTED_VIEW)
    const view = moveView(grip, fingers(150 - to / 2, 150 + to / 2), FITTED_VIEW)
    expect(view.scale).toBeCloseTo(live)
    expect(nearestAllowedView(view, frame).scale).toBeCloseTo(settled)
  },
)

test('one finger moves the content only if it is zoomed in, and its edges never come inside the frame', () => {
  const moved = (scale: number) => {
    const view = { scale, x: 0, y: 0 }
    return nearestAllowedView(moveView(pinchGripOf(fingers(0), view), fingers(900), view), frame)
  }
  expect(moved(1)).toEqual({ scale: 1, x: 0, y: 0 })
  expect(moved(2)).toEqual({ scale: 2, x: 150, y: 0 })
})

test('the content is rendered at up to four times its size, and not again for a tiny change', () => {
  expect([renderScaleFor(5, 1), renderScaleFor(2.005, 2), renderScaleFor(1, 4)]).toEqual([4, 2, 1])
})
