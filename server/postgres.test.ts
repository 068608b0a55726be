import { mkdtemp, rm } from 'node:fs/promises'
import { type AddressInfo, createServer, connect as dial, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { isUnanswered } from '../src/backend/errors.ts'
import type { Database } from './database.ts'
import { startServer } from './server.ts'
import { makeDatabase, runOnPostgres, testDatabaseUrl } from './testDatabases.ts'
import { connect, signUp } from './testing.ts'

/** A proxy to a database, whose connections can be cut. */
async function lineTo(url: string) {
  const { hostname, port } = new URL(url)
  const sockets = new Set<Socket>()
  let isCut = false
  const proxy = createServer((socket) => {
    if (isCut) return socket.destroy()
    const other = dial(Number(port || 5432), hostname)
    for (const end of [socket, other]) sockets.add(end.on('error', () => {}))
    socket.pipe(other).pipe(socket)
  })
  await new Promise<void>((done) => proxy.listen(0, '127.0.0.1', done))
  onTestFinished(() => void proxy.close())
  return {
    url: Object.assign(new URL(url), { host: `127.0.0.1:${(proxy.address() as AddressInfo).port}` }).href,
    cut(cut: boolean) {
      isCut = cut
      if (cut) for (const socket of sockets) socket.destroy()
    },
  }
}

/** An empty database whose user has limited rights, as on a hosted one. */
async function makeOwned() {
  const { name, url, drop } = await makeDatabase()
  onTestFinished(() => drop().then(() => runOnPostgres(`drop role ${name}`)))
  await runOnPostgres(
    `create role ${name} login password 'secret'`,
    `alter database ${name} owner to ${name}`,
  )
  return { name, url: Object.assign(new URL(url), { username: name, password: 'secret' }).href }
}

const EVENT = '00000000-0000-4000-8000-000000000001'
const event = `insert into public.events (id, code, name, kind, points_limit, rounds, pairing)
  values ('${EVENT}', 'ABCDEF', 'GT', 'teams', 2000, 3, 'swiss')`

describe.runIf(testDatabaseUrl)('on a PostgreSQL of its own', () => {
  test('while the database is unavailable, phones try again, and afterwards they read what they may have missed', async () => {
    const { name, url } = await makeOwned()
    await runOnPostgres(`grant anon, authenticated to ${name}`)
    const line = await lineTo(url)
    const server = await startServer({ databaseUrl: line.url })
    const ann = connect(server)
    await signUp(server, ann, 'ann@example.com')
    await server.db.exec(event)
    const heard = vi.fn()
    const wish = { event: '*', schema: 'public', table: 'events', filter: `id=eq.${EVENT}` } as const
    await new Promise<void>((joined) => {
      ann
        .channel('event')
        .on('postgres_changes', wish, heard)
        .subscribe((status) => status === 'SUBSCRIBED' && joined())
    })
    const read = async () => (await ann.from('events').select('id').order('name')).status
    expect(await read()).toBe(200)
    await expect(startServer({ databaseUrl: url })).rejects.toThrow('in use by another server')

    const slow = server.db.transaction((tx) => tx.query('select pg_sleep(60)'))
    line.cut(true)
    await expect(slow).rejects.toMatchObject({ status: 503 })
    // A request during the outage must count as unanswered: only then does the app send an event's result again later.
    const { status, error } = await ann.from('events').select('id')
    expect([status, isUnanswered(error)]).toEqual([503, true])
    expect((await fetch(`${server.url}/reports`)).status).toBe(503)
    await runOnPostgres(`select pg_terminate_backend(pid) from pg_stat_activity where usename = '${name}'`)
    expect(heard).not.toHaveBeenCalled()
    line.cut(false)
    await vi.waitFor(() => expect(heard).toHaveBeenCalled(), 10_000)
    expect(await read()).toBe(200)
    heard.mockClear()
    await server.db.exec(`update public.events set name = 'Open'`)
    await vi.waitFor(() => expect(heard).toHaveBeenCalled(), 10_000)
    await ann.removeAllChannels()
    await server.close()
  })

  test('a new database copies everything from the data folder, only once, and leaves the folder’s data unchanged', async () => {
    const dataDir = await mkdtemp(join(tmpdir(), 'quorvel-'))
    onTestFinished(() => rm(dataDir, { recursive: true }))
    const { url: databaseUrl } = await makeOwned()
    const refused: Error = await startServer({ databaseUrl, dataDir }).catch((error) => error)
    const [line = refused.message] = /grant .*/.exec(refused.message) ?? []
    await runOnPostgres(line)
    const old = await startServer({ dataDir })
    const ann = connect(old)
    const id = await signUp(old, ann, 'ann@example.com')
    const { refresh_token } = (await ann.auth.getSession()).data.session!
    // Create rows that are hard to copy: a team and its captain refer to each other, lists are long or null, and a
    // game's room code is longer than the limit.
    await old.db.exec(`${event};
      insert into public.event_players (event_id, name, detachments) values ('${EVENT}', 'Zoë "\\"', '{a,"b,c"}');
      insert into public.event_teams (event_id, name, captain_id)
        select event_id, 'Team', id from public.event_players;
      update public.event_players set team_id = (select id from public.event_teams);
      alter table public.event_pairings drop constraint short_room;
      insert into public.event_pairings (event_id, round, p1, room_code)
        select event_id, 1, id, repeat('x', 65) from public.event_players;
      alter table public.event_pairings add constraint short_room check (length(room_code) <= 64) not valid;
      insert into public.rosters (id, user_id, data, updated_at)
        select n, '${id}', case n when 7 then 'null' else to_json(repeat('x', 100 * n)) end, now()
        from generate_series(1, 500) n;
      insert into public.bug_reports (id, code, category, message) values ('${EVENT}', 'C', 'bug', 'M');
      insert into rights.bug_report_pictures (report_id, position, type, data)
        select '${EVENT}', n, 'image/png', decode(repeat('00ff', 2000000), 'hex') from generate_series(0, 1) n`)
    const rowsOf = async (db: Database) => {
      const { rows: tables } = await db.query<{ name: string }>(
        `select format('%I.%I', schemaname, tablename) as name from pg_tables
          where schemaname in ('auth', 'public', 'rights')`,
      )
      const sums: Record<string, string | null> = {}
      for (const { name } of tables) {
        const sum = `select string_agg(md5(r::text), ' ' order by md5(r::text)) as sum from ${name} r`
        sums[name] = (await db.query<{ sum: string | null }>(sum)).rows[0]!.sum
      }
      return sums
    }
    const rows = await rowsOf(old.db)
    await old.close()

    let server = await startServer({ databaseUrl, dataDir })
    expect(await rowsOf(server.db)).toEqual(rows)
    const phone = connect(server)
    expect((await phone.auth.refreshSession({ refresh_token })).data.user?.id).toBe(id)
    await server.db.exec('delete from public.rosters')
    await server.close()
    server = await startServer({ databaseUrl, dataDir })
    expect((await server.db.query('select id from public.rosters')).rows).toEqual([])
    await server.close()

    // The folder's data has moved to a database. With another database, or none, the server must not start: it would
    // show players the folder's old data.
    const another = await makeDatabase()
    onTestFinished(another.drop)
    for (const databaseUrl of [undefined, another.url])
      await expect(startServer({ databaseUrl, dataDir })).rejects.toThrow(/^a database has taken over/)
    await rm(join(dataDir, 'taken-over.txt'))
    const again = await startServer({ dataDir })
    expect(await rowsOf(again.db)).toEqual(rows)
    await again.close()
  })

  test.each([
    [
      'the database doesn’t know the user',
      (url: string) => url.replace(/\/\/[^@]*@/, '//nobody:x@'),
      'nobody',
    ],
    ['there is no database at the address', () => 'postgres://a:b@localhost:1/c', 'ECONNREFUSED'],
    [
      'the address isn’t that of a PostgreSQL database',
      () => 'mysql://a:b@localhost/c',
      'has to be like postgres://',
    ],
  ])('the server says why it can’t start: %s', async (_, change, reason) => {
    await expect(startServer({ databaseUrl: change(testDatabaseUrl) })).rejects.toThrow(reason)
  })
})
