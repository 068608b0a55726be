import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function ForcesScreen() {
  return <ComingLater title={tr('Forces')} />
}
