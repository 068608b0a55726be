import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function NewRosterScreen() {
  return <ComingLater title={tr('New List')} />
}
