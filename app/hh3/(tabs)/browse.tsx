/*
 * Fills the browse tab of `hh3` with a `ComingLater` page.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3BrowseScreen() {
  return <ComingLater title={tr('Browse')} />
}
