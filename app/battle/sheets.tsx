import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function BattleSheetsOverBattle() {
  return <ComingLater title={tr('Battle Sheets')} />
}
