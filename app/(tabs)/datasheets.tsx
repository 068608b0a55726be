import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function DatasheetsScreen() {
  return <ComingLater title={tr('Battle Sheets')} />
}
