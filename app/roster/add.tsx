import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function AddUnitScreen() {
  return <ComingLater title={tr('Add Units')} />
}
