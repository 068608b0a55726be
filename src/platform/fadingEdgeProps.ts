import type { ScrollViewProps } from 'react-native'

/** Fades out the end of a row that scrolls sideways, to show that there is more. */
export const fadingEdgeProps: ScrollViewProps = { fadingEdgeLength: 24 }
