import { ScrollView, type ScrollViewProps } from 'react-native'
import { sidewaysWheel } from '@/platform/sidewaysWheel'

/** What is wider than its place: a finger moves it sideways, and in a browser the mouse wheel too. */
export const SideScroll = (props: ScrollViewProps) => (
  <ScrollView ref={sidewaysWheel} horizontal showsHorizontalScrollIndicator={false} {...props} />
)
