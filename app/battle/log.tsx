import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function BattleLogScreen() {
  return <ComingLater title={tr('Battle Log')} />
}
