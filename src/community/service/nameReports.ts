/*
 * Sends a player's report of an offensive name to a backend function and turns each outcome into a
 * result that the caller can show. An empty name is refused before anything is sent.
 */
import { backend } from '@/backend/client'
import { dataOrThrow } from '@/backend/rows'
import { asRecord, asText } from '@/basics/readers'
import { tr } from '@/i18n/tr'

export const NAME_REASON_MAX = 500

export interface NameReport {
  reportedName: string
  /** Where the name was seen. */
  context: 'event' | 'battle'
  contextId: string
  reason?: string
}

export type NameReportResult = { ok: true; code?: string; duplicate: boolean } | { ok: false; error: string }

/** Reports an offensive name to the people who run the service. Never throws. */
export async function submitNameReport(report: NameReport): Promise<NameReportResult> {
  const reportedName = report.reportedName.trim()
  if (!reportedName) return { ok: false, error: tr('There is no name to report here.') }
  const { context, contextId } = report
  // Trimming comes before cutting, so leading spaces don't use up the 500 characters. A blank
  // reason becomes undefined and is then missing from the request.
  const reason = report.reason?.trim().slice(0, NAME_REASON_MAX) || undefined
  const body = { reportedName, context, contextId, reason, platform: 'mobile' }
  try {
    const answer = asRecord(await dataOrThrow(backend.functions.invoke('report-name', { body })))
    // A reply can arrive without a transport error and still carry a refusal of its own.
    if (answer?.error) return { ok: false, error: String(answer.error) }
    return { ok: true, code: asText(answer?.code), duplicate: answer?.duplicate === true }
  } catch {
    return { ok: false, error: tr('Could not send the report. Check your connection and try again.') }
  }
}
