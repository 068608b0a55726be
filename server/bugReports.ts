import type { Database, TokenClaims } from './database.ts'
import { escapeHtml } from './pages.ts'

/** Limits for a report. The size is enough for three pictures of 5 MB each, which are sent as base64, and the text. */
export const REPORT_LIMITS = { size: 22 << 20, values: 10_000 }
const MOST_PICTURES = 3
const LARGEST_PICTURE = 5 << 20

/**
 * Limit for the pictures of all reports together, in bytes. Once it is reached, reports are filed without pictures
 * until some are deleted.
 */
const MOST_KEPT = 2 ** 31

const REFUSED = { error: 'That report could not be read. Shorten it or leave the screenshots out.' }

const pictureIn = (image: unknown): Buffer => {
  const { base64 } = (image ?? {}) as { base64?: unknown }
  return Buffer.from(typeof base64 === 'string' ? base64 : '', 'base64')
}

/**
 * Files a player's report. Each picture waits for its own turn at the database, so that it holds up nobody. What
 * senders claim about their identity is ignored.
 */
export async function fileReport(
  db: Database,
  claims: TokenClaims,
  { images, message, ...rest }: Record<string, unknown>,
  inTurn: <T>(work: () => Promise<T>) => Promise<T>,
): Promise<object> {
  const text = typeof message === 'string' ? message.trim() : ''
  if (!text) return REFUSED
  const report = [claims.sub ?? null, JSON.stringify({ ...rest, message: text })]
  try {
    const { rows } = await inTurn(() =>
      db.query<{ answer: { code: string } }>(
        'select public.file_bug_report($1, $2::text::json, null) as answer',
        report,
      ),
    )
    const { answer } = rows[0]!
    let attachments = 0
    for (const [position, image] of (Array.isArray(images) ? images : []).slice(0, MOST_PICTURES).entries()) {
      const data = pictureIn(image)
      if (data.length > LARGEST_PICTURE) continue
      const added = await inTurn(() =>
        db.query(
          `insert into rights.bug_report_pictures (report_id, position, type, data)
            select id, $2, rights.picture_type($3), $3 from public.bug_reports
            where code = $1 and rights.picture_type($3) is not null
              and pg_total_relation_size('rights.bug_report_pictures') < ${MOST_KEPT}
            order by created_at desc limit 1`,
          [answer.code, position, data],
        ),
      )
      attachments += added.affectedRows ?? 0
    }
    return { ...answer, attachments }
  } catch (error) {
    // Error codes for an unknown category, or for a character that the database can't store.
    if (['23502', '23514', '22P05', '22021'].includes((error as { code?: string }).code ?? '')) return REFUSED
    throw error
  }
}

const STATES = [
  ['open', 'Open'],
  ['fixed', 'Fixed'],
  ['wontfix', 'Not planned'],
  ['duplicate', 'Duplicate'],
] as const

interface Report {
  id: string
  code: string
  at: string
  category: string
  message: string
  sender: string
  app: string
  status: string
  resolution: string
  resolved_version: string
  pictures: string[]
}

const PICTURES = '/reports/pictures/'

function reportForm(report: Report): string {
  const { id, status, resolution, resolved_version: version } = report
  const options = STATES.map(
    ([value, label]) => `<option value="${value}"${value === status ? ' selected' : ''}>${label}</option>`,
  )
  const pictures = report.pictures.map(
    (picture) =>
      `<a href="${PICTURES}${picture}"><img src="${PICTURES}${picture}" alt="Screenshot" height="160"></a>`,
  )
  return `<form method="post" action="/reports"><input type="hidden" name="id" value="${id}">
<p><b>${escapeHtml(report.code)}</b> ${[report.category, report.at, report.app, report.sender].map(escapeHtml).join(' · ')}</p>
<p class="message">${escapeHtml(report.message)}</p><p>${pictures.join(' ')}</p>
<select name="status" aria-label="State">${options.join('')}</select>
<input name="version" aria-label="Fixed in version" placeholder="Version" size="8" value="${escapeHtml(version)}">
<input name="resolution" aria-label="Answer" placeholder="Answer; on an open report, a question" size="50" value="${escapeHtml(resolution)}">
<button>Save</button></form>`
}

/** The players' reports, open ones first, each with its pictures and a form for the answer. */
export async function bugReportsHtml(db: Database): Promise<string> {
  const { rows } = await db.query<Report>(`
    select r.id, r.code, to_char(r.created_at, 'YYYY-MM-DD HH24:MI') as at, r.category, r.message, r.status,
      concat_ws(', ', coalesce(u.email, 'signed out'), r.contact) as sender,
      concat_ws(' ', r.platform, r.app_version, r.update_id) as app,
      coalesce(r.resolution, '') as resolution, coalesce(r.resolved_version, '') as resolved_version,
      array(select p.id::text from rights.bug_report_pictures p where p.report_id = r.id order by position) as pictures
    from public.bug_reports r left join auth.users u on u.id = r.user_id
    order by r.status <> 'open', r.created_at desc limit 200`)
  return rows.map(reportForm).join('') || '<p>No faults were reported yet.</p>'
}

/** Saves the submitted form of a report. */
export async function answerReport(db: Database, form: URLSearchParams): Promise<void> {
  const field = (name: string) => form.get(name)?.trim() || null
  await db.query(
    `update public.bug_reports set status = $2, resolution = $3, resolved_version = $4 where id::text = $1`,
    [field('id'), field('status'), field('resolution'), field('version')],
  )
}

export async function readBugReportPicture(
  db: Database,
  path: string,
): Promise<{ type: string; data: Uint8Array } | undefined> {
  if (!path.startsWith(PICTURES)) return undefined
  const { rows } = await db.query<{ type: string; data: Uint8Array }>(
    'select type, data from rights.bug_report_pictures where id::text = $1',
    [path.slice(PICTURES.length)],
  )
  return rows[0]
}
