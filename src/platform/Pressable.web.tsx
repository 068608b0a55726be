import {
  type AccessibilityState,
  type PressableProps,
  Pressable as PressableView,
  View,
  type ViewStyle,
} from 'react-native'

type Props = PressableProps & { ref?: React.Ref<View> }

/** The browser knows no hit slop: an unseen child reaches out of the button instead. */
export function Pressable({
  hitSlop,
  children,
  accessibilityState,
  accessibilityValue,
  accessibilityHint,
  ref,
  ...props
}: Props) {
  const reach = hitSlop ? <View style={reachOf(hitSlop)} /> : null
  return (
    <PressableView
      {...props}
      ref={describing(ref, [accessibilityValue?.text, accessibilityHint])}
      {...(accessibilityState && statesOf(accessibilityState, props))}
      {...(PRESSED_BY_SPACE.has(props.accessibilityRole ?? props.role) && { onKeyDown: pressBySpace })}
    >
      {(state) => (
        <>
          {reach}
          {typeof children === 'function' ? children(state) : children}
        </>
      )}
    </PressableView>
  )
}

/** The library passes no description on: what a control holds and does is told through its element. */
function describing(ref: Props['ref'], parts: (string | undefined)[]): Props['ref'] {
  const description = parts.filter(Boolean).join('. ')
  if (!description) return ref
  return (view) => {
    if (view instanceof HTMLElement) view.setAttribute('aria-description', description)
    if (typeof ref === 'function') return ref(view)
    if (ref) ref.current = view
  }
}

/** The library knows the space bar for buttons only; anywhere else it would scroll the page. */
const PRESSED_BY_SPACE = new Set<string | undefined>(['checkbox', 'radio', 'switch', 'tab'])

function pressBySpace(event: KeyboardEvent) {
  const { key, repeat, target, currentTarget } = event
  if (key !== ' ' || target !== currentTarget) return
  event.preventDefault()
  if (!repeat) (currentTarget as HTMLElement).click()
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

function reachOf(slop: NonNullable<PressableProps['hitSlop']>): ViewStyle {
  const {
    top = 0,
    right = 0,
    bottom = 0,
    left = 0,
  } = typeof slop === 'number' ? { top: slop, right: slop, bottom: slop, left: slop } : slop
  return { position: 'absolute', top: -top, right: -right, bottom: -bottom, left: -left }
}
