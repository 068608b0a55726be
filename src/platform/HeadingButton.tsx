import type { ComponentProps } from 'react'
import { Pressable } from './Pressable'

/**
 * A heading that can be pressed. Phones allow one role per element, and announce on their own that it can be tapped.
 */
export const HeadingButton = (props: ComponentProps<typeof Pressable>) => (
  <Pressable {...props} accessibilityRole="header" />
)
