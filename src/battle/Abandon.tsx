import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Text } from '@/ui/Text'

/** Button that abandons the battle, in the header of a tracker. */
export const Abandon = ({ onPress }: { onPress: () => void }) => (
  <Pressable accessibilityRole="button" hitSlop={REACH} onPress={onPress}>
    <Text variant="label" tone="danger">
      {tr('ABANDON')}
    </Text>
  </Pressable>
)

/** Enlarges the touch area of the button, without reaching the button beside it. */
const REACH = { top: 15, bottom: 15, left: 8, right: 12 }
