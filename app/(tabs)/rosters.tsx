import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function RostersScreen() {
  return <ComingLater title={tr('Lists')} />
}
