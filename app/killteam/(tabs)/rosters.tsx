/*
 * Fills the rosters tab of `killteam` with a `ComingLater` page.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function KillTeamRosters() {
  return <ComingLater title={tr('Rosters')} />
}
