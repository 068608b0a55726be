/*
 * Shows `ComingLater` titled "Join a Club"; the code in the address isn't read.
 */
import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function JoinClubScreen() {
  return <ComingLater title={tr('Join a Club')} />
}
