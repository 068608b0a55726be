import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Text } from '@/ui/Text'

/** Forgets the army beside it. */
export const ClearButton = ({ onPress }: { onPress: () => void }) => (
  <Pressable accessibilityRole="button" hitSlop={13} onPress={onPress}>
    <Text variant="label" tone="danger">
      {tr('CLEAR')}
    </Text>
  </Pressable>
)
