import type { ViewStyle } from 'react-native'

/** For a view that follows fingers itself: the browser must neither scroll nor select there. */
export const dragArea: ViewStyle = {}

/** For a list inside a drag area: the browser scrolls it up and down. */
export const scrollArea: ViewStyle = {}
