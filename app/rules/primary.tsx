import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function RulesPrimaryScreen() {
  return <ComingLater title={tr('Primary Missions')} />
}
