import { Pressable } from '@/platform/Pressable'
import { Text } from '@/ui/Text'

/** What has to be settled before the battle can begin; a press leads there. */
export function RequiredNote({ text, onPress }: { text: string; onPress?: () => void }) {
  const note = (
    <Text variant="caption" tone="danger">
      {text}
    </Text>
  )
  return onPress ? (
    <Pressable accessibilityRole="button" hitSlop={8} onPress={onPress}>
      {note}
    </Pressable>
  ) : (
    note
  )
}
