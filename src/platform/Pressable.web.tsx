import { type KeyboardEvent, type MouseEvent, type PointerEvent, type Ref, useRef, useState } from 'react'
import {
  type AccessibilityState,
  type GestureResponderEvent,
  type PressableProps,
  type PressableStateCallbackType,
  StyleSheet,
  type View,
  type ViewStyle,
} from 'react-native'
import type { Style } from './browser/element'
import { viewElement } from './browser/View'

type Props = PressableProps & { ref?: Ref<View> }

/** A finger that rests so long means something else than a tap. */
const LONG_PRESS_MS = 500
const REST_PX = 10

/** From a finger's coming to the click that follows its going. */
interface Press {
  x: number
  y: number
  byMouse: boolean
  /** What was marked on the page before. */
  marked: string
  wait?: ReturnType<typeof setTimeout>
  isDown: boolean
  wasLong: boolean
}

/** Of nested buttons, the innermost takes the finger. */
const taken = new WeakSet<Event>()

/**
 * What can be pressed. The browser tells what is a tap: a scroll or a drag cancels it. The library's own version also
 * follows pointers that only pass by, and costs as much as five plain elements.
 */
export function Pressable(props: Props) {
  const { children, disabled, onPress, onLongPress, onPressIn, onPressOut, hitSlop, style, ...others } = props
  const { accessibilityState, accessibilityValue, accessibilityHint, delayLongPress, ...element } = others
  const [pressed, setPressed] = useState(false)
  const press = useRef<Press>(null)
  const state = { pressed } as PressableStateCallbackType
  const showsPress = typeof style === 'function' || typeof children === 'function'

  function begin(event: PointerEvent) {
    if (event.button || taken.has(event.nativeEvent)) return
    taken.add(event.nativeEvent)
    const { clientX: x, clientY: y, pointerType } = event
    const now: Press = {
      x,
      y,
      byMouse: pointerType === 'mouse',
      marked: markedText(),
      isDown: true,
      wasLong: false,
    }
    press.current = now
    if (onLongPress) {
      now.wait = setTimeout(() => {
        now.wasLong = true
        onLongPress(asGesture(event))
      }, delayLongPress ?? LONG_PRESS_MS)
    }
    if (showsPress) setPressed(true)
    onPressIn?.(asGesture(event))
  }

  function move({ clientX, clientY }: PointerEvent) {
    const { current } = press
    if (current && Math.hypot(clientX - current.x, clientY - current.y) > REST_PX) clearTimeout(current.wait)
  }

  function end(event: PointerEvent) {
    const { current } = press
    if (!current?.isDown) return
    current.isDown = false
    clearTimeout(current.wait)
    if (pressed) setPressed(false)
    onPressOut?.(asGesture(event))
  }

  function click(event: MouseEvent) {
    event.stopPropagation()
    // Keys and screen readers click without a press.
    const current = event.detail ? press.current : null
    const marked = markedText()
    // Whoever marks a text with the mouse doesn't press what it stands on.
    if (current && (current.wasLong || (marked && marked !== current.marked))) event.preventDefault()
    else onPress?.(asGesture(event))
  }

  const handlers = {
    onPointerDown: begin,
    onPointerUp: end,
    onPointerCancel: end,
    onPointerLeave: end,
    onClick: click,
    onKeyDown: pressByKey,
    // A finger that rests would else open the browser's menu.
    ...(onLongPress && {
      onPointerMove: move,
      onContextMenu: (event: MouseEvent) => press.current?.byMouse || event.preventDefault(),
    }),
  }
  const content = typeof children === 'function' ? children(state) : children
  return viewElement(
    {
      ...element,
      ...(accessibilityState && statesOf(accessibilityState, props)),
      'aria-description':
        [accessibilityValue?.text, accessibilityHint].filter(Boolean).join('. ') || undefined,
      'aria-disabled': disabled,
      tabIndex: disabled || props.focusable === false ? -1 : 0,
      ...(!disabled && handlers),
      children: hitSlop ? (
        <>
          <div style={reachOf(hitSlop)} />
          {content}
        </>
      ) : (
        content
      ),
    },
    [
      disabled ? styles.disabled : styles.active,
      (typeof style === 'function' ? style(state) : style) as Style,
    ],
  )
}

/** Who is told of a press asks for no more than both kinds of event have. */
const asGesture = (event: PointerEvent | MouseEvent) => event as unknown as GestureResponderEvent

const markedText = () => String(getSelection() ?? '')

const PRESSED_BY_SPACE = new Set<string | null>(['checkbox', 'radio', 'switch', 'tab'])

/** The browser knows keys for its own buttons only; anywhere else the space bar would scroll the page. */
function pressByKey(event: KeyboardEvent<HTMLElement>) {
  const { key, repeat, target, currentTarget } = event
  if (target !== currentTarget || currentTarget.tagName === 'BUTTON') return
  if (key !== 'Enter' && !(key === ' ' && PRESSED_BY_SPACE.has(currentTarget.getAttribute('role')))) return
  event.preventDefault()
  event.stopPropagation()
  if (!repeat) currentTarget.click()
}

/** The browser's own names for what screen readers tell of a control; a plain button is pressed, not selected. */
function statesOf({ checked, selected, expanded, busy }: AccessibilityState, { accessibilityRole }: Props) {
  return {
    'aria-checked': checked,
    'aria-expanded': expanded,
    'aria-busy': busy,
    [accessibilityRole === 'button' ? 'aria-pressed' : 'aria-selected']: selected,
  }
}

/** The browser knows no hit slop: an unseen child reaches out of the button instead. */
function reachOf(slop: NonNullable<PressableProps['hitSlop']>) {
  const {
    top = 0,
    right = 0,
    bottom = 0,
    left = 0,
  } = typeof slop === 'number' ? { top: slop, right: slop, bottom: slop, left: slop } : slop
  return { position: 'absolute', top: -top, right: -right, bottom: -bottom, left: -left } as const
}

const styles = StyleSheet.create({
  active: { cursor: 'pointer', touchAction: 'manipulation' } as ViewStyle,
  disabled: { pointerEvents: 'box-none' },
})
