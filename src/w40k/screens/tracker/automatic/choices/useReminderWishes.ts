import { useMemo } from 'react'
import { useReminderMutes, useRowReminders } from '@/w40k/battle/engine/reminderStore'
import { useSession } from '../../useSession'
import type { ReminderWishes } from '../flow/flow'

export function useReminderWishes(): ReminderWishes | undefined {
  const rows = useRowReminders()
  const muted = useReminderMutes(useSession((session) => session.startedAt))
  return useMemo(() => muted && { rows, muted }, [rows, muted])
}
