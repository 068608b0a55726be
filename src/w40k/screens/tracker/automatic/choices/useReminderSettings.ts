import { useMemo } from 'react'
import { useReminderMutes, useRowReminders } from '@/w40k/battle/engine/reminderStore'
import { useBattleSession } from '../../useSession'
import type { ReminderSettings } from '../flow/flow'

export function useReminderSettings(): ReminderSettings | undefined {
  const rows = useRowReminders()
  const muted = useReminderMutes(useBattleSession((session) => session.startedAt))
  return useMemo(() => muted && { rows, muted }, [rows, muted])
}
