import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function SettingsScreen() {
  return <ComingLater title={tr('Settings')} />
}
