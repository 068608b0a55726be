import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function EventScreen() {
  return <ComingLater title={tr('Event')} />
}
