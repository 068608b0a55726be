import { Pressable, type PressableProps, type View } from 'react-native'

/** A heading that can be pressed. Phones know one role for each element, and say by themselves what a tap does. */
export const HeadingButton = (props: PressableProps & { ref?: React.Ref<View> }) => (
  <Pressable {...props} accessibilityRole="header" />
)
