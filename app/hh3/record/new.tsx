/*
 * Shows `ComingLater` titled "Log a Battle"; nothing is recorded here.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3LogBattleScreen() {
  return <ComingLater title={tr('Log a Battle')} />
}
