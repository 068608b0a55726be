import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function CrucibleCreatorScreen() {
  return <ComingLater title={tr('Custom Character')} />
}
