import type { ViewStyle } from 'react-native'

/** For what stands in a row that wraps: it is never narrower than its longest word. Phones break or cut that word. */
export const wordWidth: ViewStyle = {}
