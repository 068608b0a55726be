import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function BattleDetailScreen() {
  return <ComingLater title={tr('Battle Report')} />
}
