import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function KillTeamThreat() {
  return <ComingLater title={tr('Threat Range')} />
}
