import type { ViewStyle } from 'react-native'

export const dragAreaStyle = { touchAction: 'none', userSelect: 'none' } as ViewStyle
export const scrollAreaStyle = { touchAction: 'pan-y', overscrollBehavior: 'contain' } as ViewStyle
