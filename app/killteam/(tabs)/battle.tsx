/*
 * Fills the battle tab of `killteam` with a `ComingLater` page.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function KillTeamBattle() {
  return <ComingLater title={tr('Battle')} />
}
