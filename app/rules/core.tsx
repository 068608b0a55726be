import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function CoreRulesIndexScreen() {
  return <ComingLater title={tr('Core Rules')} />
}
