import { Screen } from './Screen'
import { ScreenHeader } from './ScreenHeader'
import { Text } from './Text'

/** Shown in place of a page if its address names nothing that exists. */
export const NotFound = ({ title, text }: { title: string; text: string }) => (
  <Screen>
    <ScreenHeader title={title} />
    <Text tone="muted">{text}</Text>
  </Screen>
)
