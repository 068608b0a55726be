import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { confirm } from '@/ui/confirm'
import { Text } from '@/ui/Text'

interface ClearButtonProps {
  /** The name of the army. */
  army: string
  onClear: () => void
}

/**
 * Button beside another player's army. Asks for confirmation, then removes the army and everything that came with it.
 */
export const ClearButton = ({ army, onClear }: ClearButtonProps) => (
  <Pressable
    accessibilityRole="button"
    hitSlop={13}
    onPress={() =>
      confirm({
        title: tr('Remove Their List?'),
        message: army,
        buttons: [
          { text: tr('Cancel'), style: 'cancel' },
          { text: tr('Remove'), style: 'destructive', onPress: onClear },
        ],
      })
    }
  >
    <Text variant="label" tone="danger">
      {tr('CLEAR')}
    </Text>
  </Pressable>
)
