/*
 * Shows a popup's reminders after marking those already used in the current battle. The rows live
 * in a ref, so they survive renders in which the sheet is closed.
 */
import { memo, useRef } from 'react'
import { type ReminderRow, RemindersSheet } from '@/battle/ReminderList'
import { sheetStaysClosed } from '@/battle/sheetStaysClosed'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { MOMENT_TITLES, markUsedReminders } from '../../battle/moments'
import type { KTBattle } from '../../lists/records'
import { noRemindersText, reminderRows } from './reminderRows'
import type { KTReminderPopup } from './useKTReminderSheet'

interface KTReminderSheetProps {
  battle: KTBattle
  popup: KTReminderPopup
  visible: boolean
  onClose: () => void
}

/** Sheet with the reminders for a moment of the battle. */
export const KTReminderSheet = memo(function MomentSheet({
  battle,
  popup,
  visible,
  onClose,
}: KTReminderSheetProps) {
  useThemeRepaint()
  // Keep showing the same rows while the closed sheet fades out.
  const rows = useRef<ReminderRow[]>(undefined)
  // An open sheet rebuilds its rows on each render, so a reminder used meanwhile shows as such.
  // The second condition fills them on the first render, even if the sheet starts out closed.
  if (visible || !rows.current)
    rows.current = reminderRows(markUsedReminders(popup.reminders, battle), battle)
  return (
    <RemindersSheet
      visible={visible}
      title={tr(MOMENT_TITLES[popup.moment])}
      rows={rows.current}
      empty={noRemindersText()}
      onClose={onClose}
    />
  )
}, sheetStaysClosed)
