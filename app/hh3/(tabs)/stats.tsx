import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3StatsScreen() {
  return <ComingLater title={tr('Statistics')} />
}
