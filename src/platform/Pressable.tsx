import type { ComponentProps } from 'react'
import { type GestureResponderEvent, Pressable as SystemPressable } from 'react-native'
import { DOUBLE_TAP_MS, hitsWhatAppeared, noteTap, pressOf, type Tapped } from './doubleTap'

let lastTap = Number.NEGATIVE_INFINITY

function isMeant({ currentTarget, nativeEvent }: GestureResponderEvent): boolean {
  const { timestamp, pageX: x, pageY: y } = nativeEvent
  const button = currentTarget as unknown as Tapped
  const isQuick = timestamp - lastTap < DOUBLE_TAP_MS
  lastTap = timestamp
  if (isQuick && hitsWhatAppeared((last) => last === button, { x, y })) return false
  noteTap(button, { x, y })
  return true
}

/** The system's own; what only the first tap of a double tap has brought under the finger doesn't hear of the second. */
export const Pressable = ({ onPress, ...props }: ComponentProps<typeof SystemPressable>) => (
  <SystemPressable
    {...props}
    onPress={onPress && ((event) => isMeant(event) && pressOf(props, onPress)(event))}
  />
)
