import type { ScrollViewProps } from 'react-native'

/** For a row that scrolls sideways: it fades where it goes on, also where its edge lies between two of its parts. */
export const fadingEnd: ScrollViewProps = { fadingEdgeLength: 24 }
