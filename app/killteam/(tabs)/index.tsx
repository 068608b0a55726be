/*
 * Fills the first tab of `killteam` with `ComingLater`, titled "Kill Team".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function KillTeamHQ() {
  return <ComingLater title={tr('Kill Team')} />
}
