import { memo, useRef } from 'react'
import { withFields } from '@/basics/fields'
import { bothHidden } from '@/battle/bothHidden'
import { type ReminderRow, RemindersSheet } from '@/battle/ReminderList'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { MOMENT_TITLES, remindersNow } from '../../battle/moments'
import type { KTReminder } from '../../battle/reminders'
import { spentNow } from '../../battle/ruleState'
import type { KTBattle } from '../../lists/records'
import { nothingNow, reminderRows } from './reminderRows'
import type { KTPopup } from './useMoments'

interface MomentSheetProps {
  battle: KTBattle
  popup: KTPopup
  visible: boolean
  onClose: () => void
}

/** The reminders as they are by now: marked or paid for. Those of who fell are no longer among the moment's. */
function present({ moment, reminders }: KTPopup, battle: KTBattle): KTReminder[] {
  const now = new Map(remindersNow(battle, moment).map((reminder) => [reminder.key, reminder]))
  const spent = spentNow(battle)
  return reminders.map(
    (reminder) =>
      now.get(reminder.key) ?? withFields(reminder, { spent: reminder.key in spent ? true : undefined }),
  )
}

/** What a moment of the battle brings up. */
export const MomentSheet = memo(function MomentSheet({ battle, popup, visible, onClose }: MomentSheetProps) {
  useThemeRepaint()
  // Closed, it goes on showing them while it fades.
  const rows = useRef<ReminderRow[]>(undefined)
  if (visible || !rows.current) rows.current = reminderRows(present(popup, battle), battle.us.cp)
  return (
    <RemindersSheet
      visible={visible}
      title={tr(MOMENT_TITLES[popup.moment])}
      rows={rows.current}
      empty={nothingNow()}
      onClose={onClose}
    />
  )
}, bothHidden)
