import type { ViewStyle } from 'react-native'

/**
 * For an item in a row that wraps: in browsers, keeps the item at least as wide as its longest word. Empty on phones,
 * where a word that is too long is broken or cut off.
 */
export const wordWidthStyle: ViewStyle = {}
