import type { ViewStyle } from 'react-native'

/** For a view that handles touches itself: browsers must neither scroll nor select text there. */
export const dragAreaStyle: ViewStyle = {}

/** For a list inside a drag area: lets browsers scroll it up and down. */
export const scrollAreaStyle: ViewStyle = {}
