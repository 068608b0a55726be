import { tr } from '@/i18n/tr'
import { isLocked } from '@/lists/locks'
import { confirm } from '@/ui/confirm'
import type { HH3Roster } from '../lists/records'
import { forces } from '../lists/useHH3Rosters'

/** Asks the player to confirm, then deletes the force. If the force is locked, offers to unlock it instead. */
export function askToDelete(force: HH3Roster, onDeleted?: () => void): void {
  const { id, name } = force
  const cancel = { text: tr('Cancel'), style: 'cancel' } as const
  if (isLocked(force)) {
    confirm({
      title: tr('Force Locked'),
      message: tr('Unlock “{name}” to delete it.', { name }),
      buttons: [cancel, { text: tr('Unlock'), onPress: () => forces.setLocked(id, false) }],
    })
    return
  }
  const remove = () => {
    if (forces.removeRoster(id)) onDeleted?.()
  }
  confirm({
    title: tr('Delete Force'),
    message: tr("Delete “{name}”? This can't be undone.", { name }),
    buttons: [cancel, { text: tr('Delete'), style: 'destructive', onPress: remove }],
  })
}
