/*
 * Fills the rosters tab of `hh3` with `ComingLater`, under the title "Forces".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3RostersScreen() {
  return <ComingLater title={tr('Forces')} />
}
