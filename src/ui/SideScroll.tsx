import { ScrollView, type ScrollViewProps } from 'react-native'
import { sidewaysWheel } from '@/platform/sidewaysWheel'

/** Scrolls wide content sideways, in a browser with the mouse wheel too. */
export const SideScroll = (props: ScrollViewProps) => (
  <ScrollView ref={sidewaysWheel} horizontal showsHorizontalScrollIndicator={false} {...props} />
)
