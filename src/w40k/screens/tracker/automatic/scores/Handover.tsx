import { tr } from '@/i18n/tr'
import { Text } from '@/ui/Text'
import type { QueueSpot } from '@/w40k/battle/rules/scoringWindows'

/** Stands on the first sheet of the other player. */
export const Handover = ({ spot, name }: { spot: QueueSpot | undefined; name: string }) =>
  spot?.handover ? (
    <Text variant="subheading" tone="accent">
      {tr('OVER TO {name}', { name })}
    </Text>
  ) : null
