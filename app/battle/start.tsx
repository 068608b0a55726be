import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function BattleSetupScreen() {
  return <ComingLater title={tr('Battle Setup')} />
}
