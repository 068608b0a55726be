/*
 * Shows `ComingLater` titled "Support the Developer"; nothing can be paid here.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function SupportDeveloperScreen() {
  return <ComingLater title={tr('Support the Developer')} />
}
