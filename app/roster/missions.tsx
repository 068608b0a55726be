import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function RosterMissionsScreen() {
  return <ComingLater title={tr('Missions')} />
}
