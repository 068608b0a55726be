/*
 * Shows the `ComingLater` page with the translated title "Import a Force".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3ImportScreen() {
  return <ComingLater title={tr('Import a Force')} />
}
