import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function MissionsScreen() {
  return <ComingLater title={tr('Missions')} />
}
