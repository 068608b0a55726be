/*
 * Shows `ComingLater` titled "Crusade Force", whatever id the address holds.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function CrusadeForceScreen() {
  return <ComingLater title={tr('Crusade Force')} />
}
