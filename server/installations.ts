import type { Database } from './database.ts'
import { htmlTable } from './pages.ts'

const MOST_ROWS = 10
/** Only the newest events are read: strangers can send any number of them. */
const MOST_EVENTS = 20_000

const devicesOf = (count: number) => (count === 1 ? '1 device' : `${count} devices`)

/** Which versions are in use, most devices first. */
async function versionsInUse(db: Database): Promise<string> {
  const { rows } = await db.query<{ version: string; devices: number; total: number }>(`
    select concat_ws(' ', platform, app_version, runtime) as version, count(*)::int as devices,
      (sum(count(*)) over ())::int as total
    from rights.installations where last_seen > now() - interval '30 days'
    group by version order by devices desc, version limit ${MOST_ROWS}`)
  const table = htmlTable(rows.map(({ version, devices }) => [version, devicesOf(devices)]))
  return `<p>Installations in use within 30 days: ${rows[0]?.total ?? 0}</p>${table}`
}

/** Why lists were refused, newest first. */
async function refusedLists(db: Database): Promise<string> {
  const { rows } = await db.query<{ at: string; devices: number; reason: string; version: string }>(`
    select to_char(max(created_at), 'YYYY-MM-DD HH24:MI') as at, count(distinct install_id)::int as devices,
      concat_ws(' ', props ->> 'code', props ->> 'message') as reason, coalesce(version, platform, '') as version
    from (select * from rights.install_events order by created_at desc limit ${MOST_EVENTS}) newest
    where name = 'sync_refused' and created_at > now() - interval '30 days'
    group by 3, 4 order by max(created_at) desc limit ${MOST_ROWS}`)
  const table = htmlTable(
    rows.map(({ at, devices, reason, version }) => [at, devicesOf(devices), reason, version]),
    'There are none.',
  )
  return `<h2>Refused lists</h2>
<p>Lists that this server did not take within 30 days. What was changed stays on the player’s own device until it does.</p>${table}`
}

/** The part of the reports page about the app's installations. */
export const installationsHtml = async (db: Database): Promise<string> =>
  (await versionsInUse(db)) + (await refusedLists(db))
