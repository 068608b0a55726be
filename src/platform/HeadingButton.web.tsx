import type { ComponentProps } from 'react'
import { View } from 'react-native'
import { Pressable } from './Pressable'

/** A heading that can be pressed: in browsers, a button within a heading. */
export const HeadingButton = (props: ComponentProps<typeof Pressable>) => (
  <View accessibilityRole="header">
    <Pressable {...props} accessibilityRole="button" />
  </View>
)
