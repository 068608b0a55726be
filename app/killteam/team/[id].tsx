/*
 * Shows `ComingLater` titled "Team", the same for every id.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function KillTeamTeamScreen() {
  return <ComingLater title={tr('Team')} />
}
