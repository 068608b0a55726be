import type { ViewStyle } from 'react-native'

/** For the one view that contains all of a long page: browsers lay it out faster as a plain block. */
export const longPageStyle: ViewStyle = {}

/** For the sections of a long page: browsers skip those far from the visible part. */
export const lazySectionStyle: ViewStyle = {}

/** For one-line rows of a long section: browsers render them only when they come into view. */
export const lazyRowStyle: ViewStyle = {}

/** For the cards of a long list: browsers render them only when they come into view. */
export const lazyCardStyle: ViewStyle = {}

/** For content that other content pushes up and down the page: browsers then move it without repainting it. */
export const layoutContainmentStyle: ViewStyle = {}
