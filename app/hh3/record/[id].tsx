/*
 * Shows `ComingLater` titled "Battle Report"; the id in the address isn't read.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3BattleRecordScreen() {
  return <ComingLater title={tr('Battle Report')} />
}
