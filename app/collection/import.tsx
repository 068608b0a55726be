import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function CollectionImportScreen() {
  return <ComingLater title={tr('Import a Collection')} />
}
