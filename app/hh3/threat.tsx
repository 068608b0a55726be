/*
 * Shows the `ComingLater` page with the translated title "Threat Range".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3ThreatScreen() {
  return <ComingLater title={tr('Threat Range')} />
}
