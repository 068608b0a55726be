import type { ViewStyle } from 'react-native'

/** For a button in a row that wraps: it is never narrower than its longest word. Phones break that word instead. */
export const wordWidth: ViewStyle = {}
