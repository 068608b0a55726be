import type { PressableProps } from 'react-native'
import { withoutScrollJump } from './withoutScrollJump'

export interface TapPoint {
  readonly x: number
  readonly y: number
}

interface Place {
  readonly left: number
  readonly right: number
  readonly top: number
  readonly bottom: number
}

/** A button's element, on either platform. */
export interface TappedButton {
  getBoundingClientRect(): Place
}

/** The longest time between the two taps of a double tap. */
export const DOUBLE_TAP_MS = 300

/** The two taps of a double tap are at most this far apart, in pixels. */
const DOUBLE_TAP_PX = 12

/**
 * The button that was pressed last, and its place. `button` is missing if a second press would now do something else.
 */
let last: { button?: TappedButton; place: Place } | undefined

const placeOf = (button: TappedButton, { x, y }: TapPoint): Place => {
  const { left, right, top, bottom } = button.getBoundingClientRect()
  return {
    left: Math.min(left, x - DOUBLE_TAP_PX),
    right: Math.max(right, x + DOUBLE_TAP_PX),
    top: Math.min(top, y - DOUBLE_TAP_PX),
    bottom: Math.max(bottom, y + DOUBLE_TAP_PX),
  }
}

/**
 * Whether to ignore the second tap of a double tap: it lands where the first tap pressed a button, but that button has
 * gone or now does something else.
 */
export const isStrayDoubleTap = (isOn: (button: TappedButton) => boolean, { x, y }: TapPoint): boolean =>
  last !== undefined &&
  !(last.button && isOn(last.button)) &&
  x >= last.place.left &&
  x <= last.place.right &&
  y >= last.place.top &&
  y <= last.place.bottom

/** Call this for each press, before the button acts. */
export function noteTap(button: TappedButton, point: TapPoint): void {
  last = { button, place: placeOf(button, point) }
}

/** Forgets the last pressed button. Call this for each tap that isn't ignored, before `noteTap`. */
export function forgetTap(): void {
  last = undefined
}

/**
 * Call this when a page or a layer has opened or closed: the second tap of a double tap then presses nothing, not even
 * the same button.
 */
export function notePageChange(): void {
  if (last) last.button = undefined
}

/** For a button that means something else once it has been pressed: ignores the second tap of a double tap. */
export const singleTap =
  <A extends readonly unknown[]>(press: (...args: A) => void) =>
  (...args: A): void => {
    press(...args)
    notePageChange()
  }

const CHOICES = new Set<string | undefined>(['checkbox', 'radio', 'switch'])

type Press = NonNullable<PressableProps['onPress']>

/** Adapts a press handler to the kind of button. A checkbox, for example, ignores the second tap of a double tap. */
export function pressHandlerOf(
  { accessibilityRole: role, accessibilityState: state }: PressableProps,
  press: Press,
): Press {
  const givesBack = CHOICES.has(role) || state?.expanded !== undefined
  const once = givesBack ? singleTap(press) : press
  return givesBack || state?.selected !== undefined ? withoutScrollJump(once) : once
}
