/*
 * Shows the `ComingLater` page with the translated title "Crusade Unit".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function CrusadeUnitScreen() {
  return <ComingLater title={tr('Crusade Unit')} />
}
