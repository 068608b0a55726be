import type { ViewStyle } from 'react-native'

export const wordWidthStyle: ViewStyle = { minWidth: 'auto' }
