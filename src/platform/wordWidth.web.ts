import type { ViewStyle } from 'react-native'

export const wordWidth: ViewStyle = { minWidth: 'auto' }
