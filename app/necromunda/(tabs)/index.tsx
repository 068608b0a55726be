/*
 * Fills the first tab of `necromunda` with `ComingLater`, titled "Necromunda".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function NecromundaHQ() {
  return <ComingLater title={tr('Necromunda')} />
}
