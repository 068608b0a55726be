/*
 * Shows the `ComingLater` page with the translated title "Import a Gang".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function NecromundaImport() {
  return <ComingLater title={tr('Import a Gang')} />
}
