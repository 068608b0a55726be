import type { GestureResponderEvent } from 'react-native'

/**
 * For a button that should stay under the finger while the page responds. Does nothing here: only browsers can correct
 * the scroll position before they paint.
 */
export const withoutScrollJump = (press: (event: GestureResponderEvent) => void) => press
