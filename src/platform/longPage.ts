import type { ViewStyle } from 'react-native'

/** For the one view that contains all of a long page: browsers lay it out faster as a plain block. */
export const longPageStyle: ViewStyle = {}

/** For the sections of a long page: browsers skip those far from the visible part. */
export const lazySectionStyle: ViewStyle = {}

/** For each row of a long section, if it is one line high: browsers skip rows that are far from the visible part. */
export const lazyRowStyle: ViewStyle = {}

/** For each card of a long list: browsers skip cards that are far from the visible part. */
export const lazyCardStyle: ViewStyle = {}

/** For content that other content pushes up and down the page: browsers then move it without repainting it. */
export const layoutContainmentStyle: ViewStyle = {}
