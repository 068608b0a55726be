import type { SupabaseClient } from '@supabase/supabase-js'
import { dataOrThrow } from '@/backend/rows'
import { ANNOUNCED_STATUSES, type BugReport, isQuestion, toReport } from './records'

// Requests for the signed-in player's own reports. If one fails, it returns no reports instead of an error, since no
// page depends on them.

const COLUMNS = 'id, code, category, message, status, resolution, resolved_version, resolved_at, created_at'
const MOST_ANNOUNCED = 10

async function currentUser(client: SupabaseClient): Promise<string | undefined> {
  const { data } = await client.auth.getSession()
  return data.session?.user.id
}

const readReports = (rows: unknown): BugReport[] => (Array.isArray(rows) ? rows.map(toReport) : [])

/** The reports with news that the player has not seen yet, the oldest news first. */
export async function fetchFixedReports(client: SupabaseClient): Promise<BugReport[]> {
  try {
    const userId = await currentUser(client)
    if (!userId) return []
    const rows = await dataOrThrow(
      client
        .from('bug_reports')
        .select(COLUMNS)
        .eq('user_id', userId)
        .eq('notify', true)
        .or(`status.in.(${ANNOUNCED_STATUSES}),and(status.eq.open,resolution.not.is.null)`)
        .is('seen_at', null)
        .order('resolved_at', { ascending: true })
        .limit(MOST_ANNOUNCED),
    )
    return readReports(rows).filter((report) => report.status !== 'open' || isQuestion(report))
  } catch {
    return []
  }
}

/** All reports of the player, newest first. */
export async function fetchMyReports(client: SupabaseClient, limit = 100): Promise<BugReport[]> {
  try {
    const userId = await currentUser(client)
    if (!userId) return []
    const request = client.from('bug_reports').select(COLUMNS).eq('user_id', userId)
    return readReports(await dataOrThrow(request.order('created_at', { ascending: false }).limit(limit)))
  } catch {
    return []
  }
}

/** Marks the news about a report as seen; returns whether the service has saved that. */
export async function acknowledgeFixedReport(client: SupabaseClient, id: string): Promise<boolean> {
  try {
    const userId = await currentUser(client)
    if (!userId) return false
    const seen = { seen_at: new Date().toISOString() }
    await dataOrThrow(client.from('bug_reports').update(seen).eq('id', id).eq('user_id', userId))
    return true
  } catch {
    return false
  }
}

/** Calls `onChange` whenever one of the player's reports changes. Returns the function that stops this. */
export function watchFixedReports(
  client: SupabaseClient,
  userId: string | null | undefined,
  onChange: () => void,
): () => void {
  if (!userId) return () => {}
  try {
    const table = { event: 'UPDATE', schema: 'public', table: 'bug_reports' } as const
    const channel = client
      .channel(`bug-reports:${userId}`)
      .on('postgres_changes', { ...table, filter: `user_id=eq.${userId}` }, () => onChange())
      .subscribe()
    return () => void client.removeChannel(channel).catch(() => {})
  } catch {
    return () => {}
  }
}
