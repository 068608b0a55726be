/*
 * Shows `ComingLater` titled "Club"; the handle in the address isn't read.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function ClubScreen() {
  return <ComingLater title={tr('Club')} />
}
