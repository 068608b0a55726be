/*
 * Shows `ComingLater` titled "Events"; only single events use the `events` part.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function EventsScreen() {
  return <ComingLater title={tr('Events')} />
}
