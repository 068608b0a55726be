import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function RosterEditorScreen() {
  return <ComingLater title={tr('List')} />
}
