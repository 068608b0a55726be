/*
 * Shows the `ComingLater` page with the translated title "Statistics".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function NecromundaStats() {
  return <ComingLater title={tr('Statistics')} />
}
