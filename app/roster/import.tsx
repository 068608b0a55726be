import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function ImportRosterScreen() {
  return <ComingLater title={tr('Import a List')} />
}
