import {
  type AccessibilityState,
  type PressableProps,
  Pressable as PressableView,
  View,
  type ViewStyle,
} from 'react-native'

type Props = PressableProps & { ref?: React.Ref<View> }

/** The browser knows no hit slop: an unseen child reaches out of the button instead. */
export function Pressable({ hitSlop, children, accessibilityState, ...props }: Props) {
  const reach = hitSlop ? <View style={reachOf(hitSlop)} /> : null
  return (
    <PressableView {...props} {...(accessibilityState && statesOf(accessibilityState, props))}>
      {(state) => (
        <>
          {reach}
          {typeof children === 'function' ? children(state) : children}
        </>
      )}
    </PressableView>
  )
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
