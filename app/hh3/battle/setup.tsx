/*
 * Shows the `ComingLater` page with the translated title "Battle Setup".
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3BattleSetupScreen() {
  return <ComingLater title={tr('Battle Setup')} />
}
