import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function FactionScreen() {
  return <ComingLater title={tr('Faction')} />
}
