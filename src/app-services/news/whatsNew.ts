import { isValidIso, MONTHS } from '@/ui/dates'
import type { PatchNote } from './patchNotes'

/** Key under which the device stores the newest release note that the player has seen. */
export const ANNOUNCEMENT_SEEN_KEY = 'quorvel.prefs.seenAnnouncement'
/** Notes from before this date are never announced. */
export const ANNOUNCE_FROM = '2026-09-25'
export const NEWS_DAYS = 30
const DAY_MS = 86_400_000

export const noteKey = ({ date, title }: Pick<PatchNote, 'date' | 'title'>): string => `${date}|${title}`

/** "1 October 2026" gives "2026-10-01"; null for anything that isn't a date like that. */
export function noteIsoDate(text: string): string | null {
  const [, day = '', name = '', year] = /^\s*(\d{1,2})\s+([a-z]+)\s+(\d{4})\s*$/i.exec(text) ?? []
  const month = MONTHS.findIndex((known) => known.toLowerCase() === name.toLowerCase()) + 1
  const iso = `${year}-${String(month).padStart(2, '0')}-${day.padStart(2, '0')}`
  return isValidIso(iso) ? iso : null
}

interface Reader {
  now: number
  /** Whether the player has no lists yet, and so couldn't notice what a release has changed. */
  newcomer: boolean
}

/**
 * What to do about a release: show it, mark it as seen without showing it ("adopt"), or nothing, if it has been seen.
 */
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
