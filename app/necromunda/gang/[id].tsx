/*
 * Shows `ComingLater` titled "Gang"; the id in the address isn't read.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function NecromundaGangScreen() {
  return <ComingLater title={tr('Gang')} />
}
