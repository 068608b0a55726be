import { type PressableProps, Pressable as PressableView, View, type ViewStyle } from 'react-native'

/** The browser knows no hit slop: an unseen child reaches out of the button instead. */
export function Pressable({ hitSlop, children, ...props }: PressableProps & { ref?: React.Ref<View> }) {
  const reach = hitSlop ? <View style={reachOf(hitSlop)} /> : null
  return (
    <PressableView {...props}>
      {(state) => (
        <>
          {reach}
          {typeof children === 'function' ? children(state) : children}
        </>
      )}
    </PressableView>
  )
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
