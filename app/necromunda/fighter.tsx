/*
 * Shows the `ComingLater` page with the translated title "Fighter".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function NecromundaFighterScreen() {
  return <ComingLater title={tr('Fighter')} />
}
