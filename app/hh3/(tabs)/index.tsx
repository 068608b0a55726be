/*
 * Fills the first tab of `hh3` with `ComingLater`, titled "The Horus Heresy".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3HomeScreen() {
  return <ComingLater title={tr('The Horus Heresy')} />
}
