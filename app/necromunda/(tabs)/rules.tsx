/*
 * Fills the rules tab of `necromunda` with a `ComingLater` page.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function NecromundaRules() {
  return <ComingLater title={tr('Rules')} />
}
