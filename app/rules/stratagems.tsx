import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function CoreStratagemsScreen() {
  return <ComingLater title={tr('Core Stratagems')} />
}
