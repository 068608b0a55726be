import type { ScrollViewProps, ViewStyle } from 'react-native'

/** The row has to leave this room behind its last part. */
export const fadingEnd: ScrollViewProps = {
  style: { maskImage: 'linear-gradient(to left, transparent, black 24px)' } as ViewStyle,
}
