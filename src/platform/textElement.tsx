import type { ReactElement } from 'react'
import { Text, type TextProps } from 'react-native'

/** Creates a text for another component to render: in browsers, calling this function saves React a component. */
export const textElement = (props: TextProps & { ref?: React.Ref<Text> }): ReactElement => <Text {...props} />
