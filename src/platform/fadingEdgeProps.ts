import type { ScrollViewProps } from 'react-native'

/**
 * For a row that scrolls sideways: fades out its end if it continues there, even if the edge falls between two items.
 */
export const fadingEdgeProps: ScrollViewProps = { fadingEdgeLength: 24 }
