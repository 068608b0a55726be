/*
 * Shows the `ComingLater` page with the translated title "Update Required".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function RetiredBuildPreviewScreen() {
  return <ComingLater title={tr('Update Required')} />
}
