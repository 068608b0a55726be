import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function StatsScreen() {
  return <ComingLater title={tr('Statistics')} />
}
