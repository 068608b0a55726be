/*
 * Shows `ComingLater` titled "Choose a Unit"; there is nothing to pick here.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3SlotPickScreen() {
  return <ComingLater title={tr('Choose a Unit')} />
}
