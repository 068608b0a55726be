import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function SecondariesScreen() {
  return <ComingLater title={tr('Secondary Missions')} />
}
