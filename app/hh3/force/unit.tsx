/*
 * Shows the `ComingLater` page with the translated title "Unit".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3UnitConfigScreen() {
  return <ComingLater title={tr('Unit')} />
}
