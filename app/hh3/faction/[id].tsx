/*
 * Shows `ComingLater` titled "Faction"; the id in the address isn't read.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3FactionScreen() {
  return <ComingLater title={tr('Faction')} />
}
