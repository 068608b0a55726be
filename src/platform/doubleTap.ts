import type { PressableProps } from 'react-native'
import { steadyTap } from './steadyTap'

export interface Point {
  readonly x: number
  readonly y: number
}

interface Place {
  readonly left: number
  readonly right: number
  readonly top: number
  readonly bottom: number
}

/** Each platform's own element of a button. */
export interface Tapped {
  getBoundingClientRect(): Place
}

/** From one tap to the next: of fingers that are quicker, none aims at what has just come under it. */
export const DOUBLE_TAP_MS = 300

/** Two taps of a finger hit places that lie as near as this. */
const NEAR = 12

/** The button that took the last tap, unless it means something else by now, and where it lay. */
let last: { button?: Tapped; place: Place } | undefined

const placeOf = (button: Tapped, { x, y }: Point): Place => {
  const { left, right, top, bottom } = button.getBoundingClientRect()
  return {
    left: Math.min(left, x - NEAR),
    right: Math.max(right, x + NEAR),
    top: Math.min(top, y - NEAR),
    bottom: Math.max(bottom, y + NEAR),
  }
}

/**
 * Whether the second tap of a double tap hits what only the first one has brought under the finger: it lies in the place
 * of the button that took the first, and not on that.
 */
export const hitsWhatAppeared = (isOn: (button: Tapped) => boolean, { x, y }: Point): boolean =>
  last !== undefined &&
  !(last.button && isOn(last.button)) &&
  x >= last.place.left &&
  x <= last.place.right &&
  y >= last.place.top &&
  y <= last.place.bottom

/** To be told of each press, before its button acts. */
export function noteTap(button: Tapped, point: Point): void {
  last = { button, place: placeOf(button, point) }
}

/** A tap has pressed nothing: the next one may be its correction. */
export function forgetTap(): void {
  last = undefined
}

/** A page or a layer has come or gone: a second tap isn't even for the button that took the first. */
export function pageChanged(): void {
  if (last) last.button = undefined
}

/** For a button that means something else once it was pressed: the second tap of a double tap isn't for that. */
export const singleTap =
  <A extends readonly unknown[]>(press: (...args: A) => void) =>
  (...args: A): void => {
    press(...args)
    pageChanged()
  }

const CHOICES = new Set<string | undefined>(['checkbox', 'radio', 'switch'])

type Press = NonNullable<PressableProps['onPress']>

/**
 * What a button of this kind does. Pressed again, it gives up what it has chosen, ticked or opened: a double tap does that
 * once. Whatever shows a choice, or heads what it opens, stays where it is while the page answers.
 */
export function pressOf(
  { accessibilityRole: role, accessibilityState: state }: PressableProps,
  press: Press,
): Press {
  const givesBack = CHOICES.has(role) || state?.expanded !== undefined
  const once = givesBack ? singleTap(press) : press
  return givesBack || state?.selected !== undefined ? steadyTap(once) : once
}
