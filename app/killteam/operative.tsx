/*
 * Shows the `ComingLater` page with the translated title "Operative".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function KillTeamOperativeScreen() {
  return <ComingLater title={tr('Operative')} />
}
