import { Screen } from './Screen'
import { ScreenHeader } from './ScreenHeader'
import { Text } from './Text'

/** In place of a page whose address names nothing that is here. */
export const NotFound = ({ title, text }: { title: string; text: string }) => (
  <Screen>
    <ScreenHeader title={title} />
    <Text tone="muted">{text}</Text>
  </Screen>
)
