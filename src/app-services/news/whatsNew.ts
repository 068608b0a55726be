import { isValidIso, MONTHS } from '@/ui/dates'
import type { PatchNote } from './patchNotes'

/** Under this key the device keeps the note that its player has seen last. */
export const ANNOUNCEMENT_SEEN_KEY = 'quorvel.prefs.seenAnnouncement'
/** Earlier notes are no news to anybody. */
export const ANNOUNCE_FROM = '2026-09-25'
export const NEWS_DAYS = 30
const DAY_MS = 86_400_000

export const noteKey = ({ date, title }: Pick<PatchNote, 'date' | 'title'>): string => `${date}|${title}`

/** "1 October 2026" gives "2026-10-01"; null for anything that is no such day. */
export function noteIsoDate(text: string): string | null {
  const [, day = '', name = '', year] = /^\s*(\d{1,2})\s+([a-z]+)\s+(\d{4})\s*$/i.exec(text) ?? []
  const month = MONTHS.findIndex((known) => known.toLowerCase() === name.toLowerCase()) + 1
  const iso = `${year}-${String(month).padStart(2, '0')}-${day.padStart(2, '0')}`
  return isValidIso(iso) ? iso : null
}

interface Reader {
  now: number
  /** Has nothing yet that a release could have changed. */
  newcomer: boolean
}

/** Whether a release is told of: shown, passed over for good, or neither since it was seen. */
export function whatsNew(
  note: PatchNote | undefined,
  seen: string | null | undefined,
  { now, newcomer }: Reader,
): 'quiet' | 'show' | 'adopt' {
  if (!note || seen === noteKey(note)) return 'quiet'
  const date = noteIsoDate(note.date)
  const isNews = date !== null && date >= ANNOUNCE_FROM && now - Date.parse(date) <= NEWS_DAYS * DAY_MS
  return isNews && !newcomer ? 'show' : 'adopt'
}
