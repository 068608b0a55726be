import { formatDateLocal, tr } from '@/i18n/tr'

// Dates are local calendar dates, written as year-month-day; as texts they sort by date.

export interface DateRange {
  from?: string
  to?: string
}

export type RangePreset = 'all' | 30 | 90 | 180 | 'custom'

export interface MonthCursor {
  year: number
  /** 0 for January. */
  month: number
}

export interface MonthDay {
  iso: string
  day: number
  inMonth: boolean
  isToday: boolean
}

const DATE_RE = /^(\d{4})-(\d{2})-(\d{2})$/
export const WEEKDAYS = ['S', 'M', 'T', 'W', 'T', 'F', 'S'] as const
export const MONTHS = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
] as const

const PRESETS = ['all', 30, 90, 180] as const
const DAYS_A_WEEK = 7
const WEEKS_SHOWN = 6

const twoDigits = (value: number) => String(value).padStart(2, '0')

const isoOf = (date: Date): string =>
  `${String(date.getFullYear()).padStart(4, '0')}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`

export const todayIso = (): string => isoOf(new Date())

/** The local day of a timestamp; empty if the text isn't one. */
export function dayOfTime(time: string): string {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? '' : isoOf(date)
}

export const isoDaysAgo = (days: number): string => shiftDate(todayIso(), -days)

/**
 * Noon of a local day. Where summer time begins at midnight, as in Chile or Lebanon, that day has no midnight, and the
 * phone's JavaScript engine would take the evening before.
 */
const noonOf = (year: number, month: number, day: number): Date => new Date(year, month, day, 12)

/** Undefined if the text isn't a valid date, such as a day in a thirteenth month. */
export function dateOf(iso: string | undefined): Date | undefined {
  const [, year, month, day] = DATE_RE.exec(iso ?? '') ?? []
  const date = noonOf(Number(year), Number(month) - 1, Number(day))
  return isoOf(date) === iso ? date : undefined
}

/** Shifts by whole calendar days. A text that isn't a date is returned as it is. */
export function shiftDate(iso: string, days: number): string {
  const date = dateOf(iso)
  return date ? isoOf(noonOf(date.getFullYear(), date.getMonth(), date.getDate() + days)) : iso
}

export const isValidIso = (text: string | undefined): text is string => dateOf(text) !== undefined

export const presetRange = (preset: Exclude<RangePreset, 'custom'>): DateRange =>
  preset === 'all' ? {} : { from: isoDaysAgo(preset), to: todayIso() }

function matchesPreset(range: DateRange, preset: Exclude<RangePreset, 'custom'>): boolean {
  const { from = '', to = '' } = presetRange(preset)
  return (range.from ?? '') === from && (range.to ?? '') === to
}

export const detectPreset = (range: DateRange): RangePreset =>
  PRESETS.find((preset) => matchesPreset(range, preset)) ?? 'custom'

export function prettyDate(iso: string, withYear = true): string {
  const date = dateOf(iso)
  if (!date) return iso
  const year = withYear ? ({ year: 'numeric' } as const) : {}
  const english = `${date.getDate()} ${MONTHS[date.getMonth()]!.slice(0, 3)}`
  return (
    formatDateLocal(date, { day: 'numeric', month: 'short', ...year }) ??
    (withYear ? `${english} ${date.getFullYear()}` : english)
  )
}

export function rangeLabel(range: DateRange): string {
  const { from, to } = range
  switch (detectPreset(range)) {
    case 30:
      return tr('Last 30 Days')
    case 90:
      return tr('Last 90 Days')
    case 180:
      return tr('Last 180 Days')
  }
  if (from && to) {
    const sameYear = from.slice(0, 4) === to.slice(0, 4)
    return tr('{from} to {to}', { from: prettyDate(from, !sameYear), to: prettyDate(to) })
  }
  if (from) return tr('Since {date}', { date: prettyDate(from) })
  if (to) return tr('Up To {date}', { date: prettyDate(to) })
  return tr('All Time')
}

export function monthTitle({ year, month }: MonthCursor): string {
  const local = formatDateLocal(noonOf(year, month, 1), { month: 'long', year: 'numeric' })
  return local ? local.charAt(0).toUpperCase() + local.slice(1) : `${MONTHS[month]} ${year}`
}

export function weekdayInitials(): string[] {
  const sunday = new Date(2026, 1, 1)
  return WEEKDAYS.map((letter, day) => {
    const date = new Date(sunday.getFullYear(), sunday.getMonth(), sunday.getDate() + day)
    return (formatDateLocal(date, { weekday: 'narrow' }) ?? letter).toUpperCase()
  })
}

export function addMonths({ year, month }: MonthCursor, months: number): MonthCursor {
  const total = year * 12 + month + months
  return { year: Math.floor(total / 12), month: ((total % 12) + 12) % 12 }
}

/** The month of a date, or the current month if the text isn't a date. */
export function monthOf(iso: string | undefined): MonthCursor {
  const date = dateOf(iso) ?? new Date()
  return { year: date.getFullYear(), month: date.getMonth() }
}

/** Six weeks from the Sunday on or before the first of the month. */
export function monthGrid(year: number, month: number): MonthDay[][] {
  const today = todayIso()
  const start = 1 - noonOf(year, month, 1).getDay()
  return Array.from({ length: WEEKS_SHOWN }, (_, week) =>
    Array.from({ length: DAYS_A_WEEK }, (_, day) => {
      const date = noonOf(year, month, start + week * DAYS_A_WEEK + day)
      const iso = isoOf(date)
      return { iso, day: date.getDate(), inMonth: date.getMonth() === month, isToday: iso === today }
    }),
  )
}

export const inRange = (iso: string, { from, to }: DateRange): boolean =>
  from !== undefined && to !== undefined && iso >= from && iso <= to

export const isEndpoint = (iso: string, { from, to }: DateRange): boolean => iso === from || iso === to

/** The range after a tap on a day: the first two taps choose its ends, the next one begins a new range. */
export function toggleRangeDate({ from, to }: DateRange, tapped: string): DateRange {
  if (!from || to) return { from: tapped }
  if (tapped === from) return {}
  return tapped < from ? { from: tapped, to: from } : { from, to: tapped }
}

/** Short form of a date or timestamp, such as "5 Mar", which never breaks across lines. */
export function sharedListDate(text: string): string {
  const date = dateOf(text) ?? new Date(text)
  if (Number.isNaN(date.getTime())) return ''
  const options = { day: 'numeric', month: 'short' } as const
  return (formatDateLocal(date, options) ?? date.toLocaleDateString('en-GB', options)).replace(/ /g, '\u00a0')
}
