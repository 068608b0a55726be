import type { GestureResponderEvent } from 'react-native'

/** For a button that stays under the finger while the page answers: in a browser, which can follow before it paints. */
export const steadyTap = (press: (event: GestureResponderEvent) => void) => press
