import type { ViewStyle } from 'react-native'

/**
 * For an item in a row that wraps: it is never narrower than its longest word. Phones break or cut off that word
 * instead.
 */
export const wordWidth: ViewStyle = {}
