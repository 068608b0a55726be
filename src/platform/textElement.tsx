import type { ReactElement } from 'react'
import { Text, type TextProps } from 'react-native'

/** A text as the outermost element of another component. */
export const textElement = (props: TextProps & { ref?: React.Ref<Text> }): ReactElement => <Text {...props} />
