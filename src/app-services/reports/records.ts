import { asRecord, asText } from '@/basics/readers'
import { cutText } from '@/i18n/cutText'
import { tr, trc, trk } from '@/i18n/tr'

/** The kinds of reports, in the order in which they are offered. */
export const BUG_CATEGORIES = [
  { id: 'bug', label: trk('Bug'), hint: trk('Something is broken or behaving wrong') },
  { id: 'data', label: trk('Data issue'), hint: trk('A unit, points cost or rule is off') },
  { id: 'idea', label: trk('Suggestion'), hint: trk('Something the app should do') },
] as const

export type BugCategory = (typeof BUG_CATEGORIES)[number]['id']

/** A report, and what became of it. */
export interface BugReport {
  id: string
  /** The reference that the player got. */
  code: string
  category: string
  message: string
  status: string
  /** The developer's answer; on an open report, a question. */
  resolution?: string
  resolvedVersion?: string
  resolvedAt?: string
  createdAt?: string
}

/** Resolved states that the app announces to the player. */
export const ANNOUNCED_STATUSES: readonly string[] = ['fixed', 'wontfix']
/** States in which a report is no longer open. */
export const RESOLVED_STATUSES: readonly string[] = [...ANNOUNCED_STATUSES, 'duplicate']

export function toReport(row: unknown): BugReport {
  const fields = asRecord(row) ?? {}
  return {
    id: String(fields.id),
    code: asText(fields.code) ?? '',
    category: asText(fields.category) ?? 'bug',
    message: asText(fields.message) ?? '',
    status: asText(fields.status) ?? 'open',
    resolution: asText(fields.resolution),
    resolvedVersion: asText(fields.resolved_version),
    resolvedAt: asText(fields.resolved_at),
    createdAt: asText(fields.created_at),
  }
}

export const isQuestion = ({ status, resolution }: BugReport): boolean =>
  status === 'open' && Boolean(resolution?.trim())

export function statusLabel(status: string): string {
  switch (status) {
    case 'fixed':
      return trc('status', 'Fixed')
    case 'wontfix':
      return tr('Not planned')
    case 'duplicate':
      return tr('Duplicate')
    default:
      return trc('status', 'Open')
  }
}

export const reportLabel = (report: BugReport): string =>
  isQuestion(report) ? tr('Question') : statusLabel(report.status)

/** The message on one line, cut to its beginning. */
export function reportSummary({ message }: BugReport, longest = 90): string {
  const line = message.replace(/\s+/g, ' ').trim()
  return line.length > longest ? `${cutText(line, longest - 1)}…` : line
}

/** Heading of the notice about reports that have news. */
export function noticeTitle(reports: readonly BugReport[]): { eyebrow: string; title: string } {
  const num = reports.length
  const isOne = num === 1
  if (num > 0 && reports.every(isQuestion))
    return isOne
      ? { eyebrow: tr('QUESTION'), title: tr('About Your Report') }
      : { eyebrow: tr('{num} QUESTIONS', { num }), title: tr('About Your Reports') }
  if (reports.every(({ status }) => status === 'fixed'))
    return isOne
      ? { eyebrow: tr('REPORT FIXED'), title: tr('Your Report Was Fixed') }
      : { eyebrow: tr('{num} REPORTS FIXED', { num }), title: tr('Your Reports Were Fixed') }
  return isOne
    ? { eyebrow: tr('REPORT UPDATED'), title: tr('Your Report Has An Update') }
    : { eyebrow: tr('{num} REPORTS UPDATED', { num }), title: tr('Your Reports Have Updates') }
}
