/*
 * Fills the rules tab of `killteam` with a `ComingLater` page.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function KillTeamRules() {
  return <ComingLater title={tr('Rules')} />
}
