/*
 * Shows `ComingLater` titled "New Force"; no force is created here.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function HH3NewForceScreen() {
  return <ComingLater title={tr('New Force')} />
}
