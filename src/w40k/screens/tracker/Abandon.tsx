import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Text } from '@/ui/Text'

/** In the header of a tracker. */
export const Abandon = ({ onPress }: { onPress: () => void }) => (
  <Pressable accessibilityRole="button" hitSlop={12} onPress={onPress}>
    <Text variant="label" tone="danger">
      {tr('ABANDON')}
    </Text>
  </Pressable>
)
