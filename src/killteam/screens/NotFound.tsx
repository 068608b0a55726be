import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'

/** An address that names nothing of the data. */
export const NotFound = ({ title, text }: { title: string; text: string }) => (
  <Screen>
    <ScreenHeader title={title} />
    <Text tone="muted">{text}</Text>
  </Screen>
)
