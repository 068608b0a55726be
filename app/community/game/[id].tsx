import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function SharedGameScreen() {
  return <ComingLater title={tr('Shared Game')} />
}
