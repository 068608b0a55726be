/*
 * Fills the gangs tab of `necromunda` with a `ComingLater` page.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function NecromundaGangs() {
  return <ComingLater title={tr('Gangs')} />
}
