/*
 * Formats a battle's date for display, in the local format if there is one and otherwise in
 * English.
 */
import { englishDate, formatDateLocal } from '@/i18n/tr'
import { dateOf } from '@/ui/dates'

/**
 * Indexed by `getDay()`, so Sunday comes first.
 */
const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']

/** The date as text: "Fri 7 Mar 2025" */
export function formatBattleDate(date: string): string {
  const day = dateOf(date)
  if (!day) return date
  const local = formatDateLocal(day, { weekday: 'short', day: 'numeric', month: 'short', year: 'numeric' })
  return local ?? `${WEEKDAYS[day.getDay()]} ${englishDate(day)}`
}
