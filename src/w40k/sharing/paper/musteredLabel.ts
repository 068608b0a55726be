import { formatDateLocal, tr } from '@/i18n/tr'

const SHORT = { day: 'numeric', month: 'short', year: 'numeric' } as const

export const englishDate = (date: Date): string => date.toLocaleDateString('en-GB', SHORT)

/** The day on which a document was made; nothing without a date. */
export function musteredLabel(date: Date = new Date()): string | undefined {
  if (Number.isNaN(date.getTime())) return undefined
  return tr('Mustered {date}', { date: formatDateLocal(date, SHORT) ?? englishDate(date) })
}
