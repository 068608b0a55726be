/*
 * Shows the `ComingLater` page with the translated title "Patch Notes".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function PatchNotesScreen() {
  return <ComingLater title={tr('Patch Notes')} />
}
