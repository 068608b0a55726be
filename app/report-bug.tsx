/*
 * Shows `ComingLater` titled "Report a Bug"; nothing can be sent here.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function ReportBugScreen() {
  return <ComingLater title={tr('Report a Bug')} />
}
