import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function SearchScreen() {
  return <ComingLater title={tr('Search')} />
}
