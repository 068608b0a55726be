/*
 * Fills the battle tab of `necromunda` with a `ComingLater` page.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function NecromundaBattle() {
  return <ComingLater title={tr('Battle')} />
}
