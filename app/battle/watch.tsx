import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function BattleWatchScreen() {
  return <ComingLater title={tr('Watch a Battle')} />
}
