import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function BattleLogStatsScreen() {
  return <ComingLater title={tr('Battle Statistics')} />
}
