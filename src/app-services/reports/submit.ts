import type { SupabaseClient } from '@supabase/supabase-js'
import { dataOrThrow } from '@/backend/rows'
import { asRecord, asText, asWholeNumber } from '@/basics/readers'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import type { Screenshot } from '@/platform/screenshots'
import type { BugCategory } from './records'

export const BUG_MESSAGE_MIN = 5
export const BUG_MESSAGE_MAX = 4000
export const BUG_IMAGE_MAX = 3
export const BUG_IMAGE_MAX_BYTES = 5 << 20

export interface ReportDraft {
  category: BugCategory
  message: string
  contact?: string
  platform: string
  appVersion?: string
  updateId?: string
  images: readonly Omit<Screenshot, 'uri'>[]
  /** Whether the app tells the player when the report is resolved. */
  notify: boolean
}

export interface SentReport {
  ok: true
  /** How many screenshots the service kept, of those that were sent. */
  attachments: number
  sent: number
  code?: string
  notifiable: boolean
}

export type BugReportResult = SentReport | { ok: false; error: string }

/** Whether a picture, encoded as base64, is larger than the service accepts. */
export const isPictureTooLarge = (base64: string): boolean => (base64.length * 3) / 4 > BUG_IMAGE_MAX_BYTES

export const pictureTooLargeText = () => tr('A screenshot is over 5 MB. Crop or re-save it and try again.')

/** Sends a report to the developer; never throws. */
export async function submitBugReport(
  client: SupabaseClient,
  report: ReportDraft,
  signal?: AbortSignal,
): Promise<BugReportResult> {
  const message = report.message.trim()
  if (message.length < BUG_MESSAGE_MIN)
    return { ok: false, error: tr('Tell us a little more, a few words at least.') }
  const images = report.images.slice(0, BUG_IMAGE_MAX).filter(({ type }) => type.startsWith('image/'))
  if (images.some(({ base64 }) => isPictureTooLarge(base64)))
    return { ok: false, error: pictureTooLargeText() }
  const body = { ...report, message: cutText(message, BUG_MESSAGE_MAX), images }
  try {
    const answer = asRecord(await dataOrThrow(client.functions.invoke('report-bug', { body, signal }))) ?? {}
    // The service's own message, which the catalogs may translate.
    if (answer.error) return { ok: false, error: tr(String(answer.error)) }
    return {
      ok: true,
      attachments: asWholeNumber(answer.attachments) ?? 0,
      sent: images.length,
      code: asText(answer.code),
      notifiable: answer.notifiable === true,
    }
  } catch {
    return { ok: false, error: tr('Could not send the report. Check your connection and try again.') }
  }
}
