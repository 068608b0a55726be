/*
 * Shows the `ComingLater` page with the translated title "Tournaments".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function TournamentsScreen() {
  return <ComingLater title={tr('Tournaments')} />
}
