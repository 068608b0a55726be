/*
 * Shows the `ComingLater` page with the translated title "Import a Roster".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function KillTeamImport() {
  return <ComingLater title={tr('Import a Roster')} />
}
