import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function BattleRoundScreen() {
  return <ComingLater title={tr('Battle')} />
}
