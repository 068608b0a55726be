/*
 * Shows `ComingLater` titled "Roster"; the id in the address isn't read.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function KillTeamRosterScreen() {
  return <ComingLater title={tr('Roster')} />
}
