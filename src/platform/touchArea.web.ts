import type { ViewStyle } from 'react-native'

export const dragArea = { touchAction: 'none', userSelect: 'none' } as ViewStyle
export const scrollArea = { touchAction: 'pan-y', overscrollBehavior: 'contain' } as ViewStyle
