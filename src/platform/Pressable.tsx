import type { ComponentProps } from 'react'
import { type GestureResponderEvent, Pressable as SystemPressable } from 'react-native'
import { DOUBLE_TAP_MS, isStrayDoubleTap, noteTap, pressHandlerOf, type TappedButton } from './doubleTap'

let lastTap = Number.NEGATIVE_INFINITY

function isMeant({ currentTarget, nativeEvent }: GestureResponderEvent): boolean {
  const { timestamp, pageX: x, pageY: y } = nativeEvent
  const button = currentTarget as unknown as TappedButton
  const isQuick = timestamp - lastTap < DOUBLE_TAP_MS
  lastTap = timestamp
  if (isQuick && isStrayDoubleTap((last) => last === button, { x, y })) return false
  noteTap(button, { x, y })
  return true
}

/** The system's `Pressable`, but the second tap of a double tap can't press a button that has only just appeared. */
export const Pressable = ({ onPress, ...props }: ComponentProps<typeof SystemPressable>) => (
  <SystemPressable
    {...props}
    onPress={onPress && ((event) => isMeant(event) && pressHandlerOf(props, onPress)(event))}
  />
)
