import { listsLockedFor } from '@/events/registrations'
import { tr } from '@/i18n/tr'
import { Text } from '@/ui/Text'
import { useEvent } from './EventProvider'

/** Warns players who hand in a list that it can't be changed afterwards, if the organizer locks lists. */
export function LockNotice() {
  const { event } = useEvent()
  if (!listsLockedFor(event)) return null
  return (
    <Text variant="bodySm" tone="warning">
      {tr('A list that was handed in can’t be changed until the event is over.')}
    </Text>
  )
}
