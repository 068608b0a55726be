import { listsLockedFor } from '@/events/registrations'
import { tr } from '@/i18n/tr'
import { Text } from '@/ui/Text'
import { useEvent } from './EventProvider'

/** If the organizer locks lists, warns players that they can't change a list once it is handed in. */
export function LockNotice() {
  const { event } = useEvent()
  if (!listsLockedFor(event)) return null
  return (
    <Text variant="bodySm" tone="warning">
      {tr('A list that was handed in can’t be changed until the event is over.')}
    </Text>
  )
}
