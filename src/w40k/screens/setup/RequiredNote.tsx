import { Pressable } from '@/platform/Pressable'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'

/** Note about something that must be settled before the battle can begin. A press opens the place to settle it. */
export function RequiredNote({ text, ...way }: Partial<PressHandlers> & { text: string }) {
  const note = (
    <Text variant="caption" tone="danger">
      {text}
    </Text>
  )
  return way.onPress ? (
    <Pressable accessibilityRole="button" hitSlop={8} {...way}>
      {note}
    </Pressable>
  ) : (
    note
  )
}
