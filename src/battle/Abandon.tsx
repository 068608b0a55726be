import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Text } from '@/ui/Text'

/** In the header of a tracker. */
export const Abandon = ({ onPress }: { onPress: () => void }) => (
  <Pressable accessibilityRole="button" hitSlop={REACH} onPress={onPress}>
    <Text variant="label" tone="danger">
      {tr('ABANDON')}
    </Text>
  </Pressable>
)

/** Short of the button beside it. */
const REACH = { top: 15, bottom: 15, left: 8, right: 12 }
