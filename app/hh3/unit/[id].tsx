/*
 * Shows `ComingLater` titled "Datasheet", whatever unit the address names.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3UnitScreen() {
  return <ComingLater title={tr('Datasheet')} />
}
