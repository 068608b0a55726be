/*
 * Shows the `ComingLater` page with the translated title "Add Models".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function CollectionAddScreen() {
  return <ComingLater title={tr('Add Models')} />
}
