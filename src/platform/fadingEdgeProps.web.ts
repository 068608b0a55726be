import type { ScrollViewProps, ViewStyle } from 'react-native'

/** Always fades the last 24px, so the row has to leave that much room after its last item. */
export const fadingEdgeProps: ScrollViewProps = {
  style: { maskImage: 'linear-gradient(to left, transparent, black 24px)' } as ViewStyle,
}
