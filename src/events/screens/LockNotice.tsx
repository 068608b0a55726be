import { listsLockedFor } from '@/events/registrations'
import { tr } from '@/i18n/tr'
import { Text } from '@/ui/Text'
import { useEvent } from './EventProvider'

/** Shown where players hand in a list: while the organizer locks lists, a wrong one can't be taken back. */
export function LockNotice() {
  const { event } = useEvent()
  if (!listsLockedFor(event)) return null
  return (
    <Text variant="bodySm" tone="warning">
      {tr('A list that was handed in can’t be changed until the event is over.')}
    </Text>
  )
}
