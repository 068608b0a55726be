import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function LatestUpdateScreen() {
  return <ComingLater title={tr('Latest Update')} />
}
