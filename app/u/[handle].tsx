/*
 * Shows `ComingLater` titled "Player"; the handle in the address isn't read.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function PlayerScreen() {
  return <ComingLater title={tr('Player')} />
}
