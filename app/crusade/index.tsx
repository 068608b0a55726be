/*
 * Shows the `ComingLater` page with the translated title "Crusade".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function CrusadeScreen() {
  return <ComingLater title={tr('Crusade')} />
}
