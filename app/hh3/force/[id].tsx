/*
 * Shows `ComingLater` titled "Force", the same for every id.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3ForceScreen() {
  return <ComingLater title={tr('Force')} />
}
