import { englishDate, formatDateLocal, tr } from '@/i18n/tr'

const SHORT = { day: 'numeric', month: 'short', year: 'numeric' } as const

/** The date on which a document was made, as text; undefined if the date is invalid. */
export function musteredLabel(date: Date = new Date()): string | undefined {
  if (Number.isNaN(date.getTime())) return undefined
  return tr('Mustered {date}', { date: formatDateLocal(date, SHORT) ?? englishDate(date) })
}
