import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function CommunityScreen() {
  return <ComingLater title={tr('Community')} />
}
