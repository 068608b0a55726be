import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function TournamentRunScreen() {
  return <ComingLater title={tr('Tournament')} />
}
