import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function AuthCallbackScreen() {
  return <ComingLater title={tr('Signing In')} />
}
