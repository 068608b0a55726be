import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function AccountScreen() {
  return <ComingLater title={tr('Account')} />
}
