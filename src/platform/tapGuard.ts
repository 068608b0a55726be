import type { GestureResponderEvent, ViewProps } from 'react-native'
import { hitsWhatAppeared } from './doubleTap'

const DOUBLE_TAP_MS = 300
const DOUBLE_TAP_REACH = 30

let last = { timestamp: Number.NEGATIVE_INFINITY, pageX: 0, pageY: 0 }

function isSecondTap({ timestamp, pageX, pageY }: GestureResponderEvent['nativeEvent']): boolean {
  const second =
    timestamp - last.timestamp < DOUBLE_TAP_MS &&
    Math.abs(pageX - last.pageX) < DOUBLE_TAP_REACH &&
    Math.abs(pageY - last.pageY) < DOUBLE_TAP_REACH
  last = { timestamp, pageX, pageY }
  return second
}

/** For the view that holds the app: keeps the second tap of a double tap from what the first one has just opened. */
export const tapGuard: ViewProps = {
  onStartShouldSetResponderCapture: ({ nativeEvent }) => hitsWhatAppeared(isSecondTap(nativeEvent)),
}
