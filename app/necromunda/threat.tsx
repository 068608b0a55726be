import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function NecromundaThreat() {
  return <ComingLater title={tr('Threat Range')} />
}
