/*
 * Builds the HTML page of reports: one query fetches the newest 500 name reports, and their rows
 * go into a table below the sections for installations and faults, which other modules render from
 * the same database.
 */
import { bugReportsHtml } from './bugReports.ts'
import type { Database } from './database.ts'
import { installationsHtml } from './installations.ts'
import { htmlTablePage } from './pages.ts'

interface NameReport {
  code: string
  name: string
  place: string
  reason: string
  at: string
}

/** The page with everything that players have reported, for whoever runs this server. */
export async function reportsPage(db: Database): Promise<string> {
  // The left join keeps reports that belong to no event. For those, e.name is null, which makes
  // the first text in coalesce null, so the plain id is used: context battle with id b gives
  // "battle b".
  const { rows } = await db.query<NameReport>(`
    select upper(left(r.id::text, 8)) as code, r.name, coalesce(r.reason, '') as reason,
      r.context || coalesce(': ' || e.name || ' (' || e.code || ')', ' ' || r.context_id, '') as place,
      to_char(r.created_at, 'YYYY-MM-DD HH24:MI') as at
    from rights.name_reports r
    left join public.events e on r.context = 'event' and e.id::text = r.context_id
    order by r.created_at desc limit 500`)
  return htmlTablePage({
    title: 'Reports',
    head: `<style>form{border-top:1px solid #345;padding:.5rem 0 1rem}.message{white-space:pre-wrap;overflow-wrap:anywhere}
select,input,button{font:inherit;padding:.3rem;margin:.2rem 0;max-width:100%}a{color:#8cf}</style>`,
    above: `${await installationsHtml(db)}<h2>Faults</h2>${await bugReportsHtml(db)}<h2>Names</h2>`,
    caption: 'Names that players find offensive, abusive or impersonating.',
    rows: rows.map(({ at, name, place, reason, code }) => [at, { strong: name }, place, reason, code]),
    empty: 'Nothing was reported yet.',
  })
}
