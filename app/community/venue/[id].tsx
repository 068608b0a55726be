import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function VenueScreen() {
  return <ComingLater title={tr('Venue')} />
}
