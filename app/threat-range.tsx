/*
 * Shows `ComingLater` titled "Threat Range", at an address outside the game folders.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function ThreatRangeScreen() {
  return <ComingLater title={tr('Threat Range')} />
}
