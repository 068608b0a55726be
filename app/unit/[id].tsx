import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function UnitScreen() {
  return <ComingLater title={tr('Datasheet')} />
}
