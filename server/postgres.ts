import { setTimeout as pause } from 'node:timers/promises'
import pg from 'pg'
import {
  actAs,
  type Database,
  FolderProblem,
  migrate,
  type OpenedDatabase,
  Refusal,
  type Transaction,
} from './database.ts'
import { importFolder } from './importFolder.ts'

// Connects to a separate PostgreSQL, for servers that outgrow the embedded one (docs/hosting.md).

const CONNECTIONS = 8
const CONNECT_MS = 10_000
const IDLE_MS = 20_000
const TRY_AGAIN_MS = 1000
/** How often to check that the database still answers. Must be shorter than `idle_session_timeout` below. */
const BEAT_MS = 10_000

/**
 * The first four settings are those of the embedded database; by default, they differ between PostgreSQL servers and
 * users.
 */
const SETTINGS = `set search_path = public; set timezone = 'UTC'; set datestyle = 'ISO, MDY'; set client_encoding = 'UTF8';
  set idle_session_timeout = '60s'; set idle_in_transaction_session_timeout = '60s'`

const LOOK = `select current_setting('server_version_num')::int as version,
  current_setting('server_encoding') as encoding, current_setting('lc_messages') as language, pg_backend_pid() as pid,
  to_regclass('local.migrations') is null and exists (select from pg_tables where schemaname = 'public') as taken`

/** Locks the database, so that no second server uses it: the room of a linked battle exists in one server only. */
const HOLD = `select pg_try_advisory_lock(hashtext('quorvel')) as held`

/**
 * Codes of temporary errors: a broken connection, a lack of resources, or a conflict with another change. The same
 * request may succeed later.
 */
const PASSES = /^(08|40|53|57|58)|^25006$/

const errorMessageOf = (error: unknown): string => {
  // If a host name has several addresses, each has an error of its own.
  const { errors, message } = error as AggregateError
  return message || (errors?.[0]?.message ?? String(error))
}

/** The app treats "failed to connect" as no answer (src/backend/errors.ts), so phones keep their data and try again. */
const refuse = (code = '08006') => new Refusal(503, code, 'The server failed to connect to its database')

function failed(error: unknown): never {
  if (!(error instanceof pg.DatabaseError)) throw refuse()
  if (!PASSES.test(error.code ?? '')) throw error
  console.error(`The database has refused a request: ${error.message}`)
  throw refuse(error.code)
}

const callsOf = (client: pg.ClientBase): Transaction => ({
  async query<T>(sql: string, values?: unknown[]) {
    const { rows, rowCount } = await client.query(sql, values).catch(failed)
    return { rows: rows as T[], affectedRows: rowCount ?? 0 }
  },
  exec: (sql) => client.query(sql).catch(failed),
})

function configOf(url: string): pg.PoolConfig {
  if (!/^postgres(ql)?:\/\/./.test(url) || !URL.canParse(url))
    throw new Error(
      'it has to be like postgres://name:password@db.example.org/quorvel, with %2F, %3F and %23 for / ? # in name and password',
    )
  // The library treats all three modes like `verify-full`, and warns at length that this may change.
  const connectionString = url.replace(/\bsslmode=(prefer|require|verify-ca)\b/, 'sslmode=verify-full')
  return { connectionString, connectionTimeoutMillis: CONNECT_MS, application_name: 'quorvel' }
}

/**
 * Opens a pool of connections for requests, and one more connection for notices. If that one is lost, requests fail at
 * once until it is back.
 */
async function connect(url: string): Promise<OpenedDatabase> {
  const config = configOf(url)
  const listeners = new Map<string, (notice: string) => void>()
  const busy = new Set<pg.PoolClient>()
  let line: { ear: pg.Client; pool: pg.Pool } | undefined
  let isClosed = false

  async function begin() {
    const ear = new pg.Client({ ...config, query_timeout: BEAT_MS })
    const pool = new pg.Pool({
      ...config,
      max: CONNECTIONS,
      idleTimeoutMillis: IDLE_MS,
      onConnect: (client) => client.query(SETTINGS),
    })
    // Ignore errors here: a lost connection also emits `end`, or fails the running query.
    ear.on('error', () => {})
    pool.on('error', () => {})
    let isOver = false
    ear.once('end', () => {
      isOver = true
      pool.end().catch(() => {})
      if (line?.ear !== ear) return
      line = undefined
      for (const client of busy) void client.end()
      if (!isClosed) void comeBack()
    })
    try {
      await ear.connect()
      await ear.query(SETTINGS)
      const { version, encoding, language, taken, pid } = (await ear.query(LOOK)).rows[0]
      if (version < 150_000) throw new Error('it has to be PostgreSQL 15 or newer')
      if (encoding !== 'UTF8') throw new Error(`its encoding has to be UTF8, and is ${encoding}`)
      // The app recognises errors by their English messages.
      if (!/^(en|C(\.|$)|POSIX|$)/i.test(language))
        throw new Error(`its messages have to be English: as a superuser, alter role … set lc_messages = 'C'`)
      if (taken) throw new Error('it holds tables of something else')
      if ((await pool.query('select pg_backend_pid() as pid')).rows[0].pid === pid)
        throw new Error('a pooler stands before it, which hands on no notices: use its direct address')
      if (!(await ear.query(HOLD)).rows[0].held) throw new Error('it is in use by another server')
      ear.on('notification', ({ channel, payload = '' }) => listeners.get(channel)?.(payload))
      for (const channel of listeners.keys()) await ear.query(`listen ${channel}`)
      if (isOver || isClosed) throw new Error('the connection has ended')
    } catch (error) {
      void ear.end()
      throw error
    }
    const beat = setInterval(() => ear.query('select 1').catch(() => ear.end()), BEAT_MS)
    ear.once('end', () => clearInterval(beat))
    line = { ear, pool }
  }

  async function comeBack() {
    let told = 'The database is away.'
    console.error(told)
    while (!line && !isClosed) {
      await pause(TRY_AGAIN_MS)
      await begin().catch((error) => {
        const reason = `The database is away: ${errorMessageOf(error)}`
        if (reason !== told) console.error(reason)
        told = reason
      })
    }
    if (isClosed) return
    console.error('The database is back.')
    for (const hear of listeners.values()) hear('')
  }

  async function use<T>(work: (calls: Transaction) => Promise<T>): Promise<T> {
    if (!line) throw refuse()
    const client = await line.pool.connect().catch(failed)
    const ignore = () => {}
    client.on('error', ignore)
    busy.add(client)
    try {
      return await work(callsOf(client))
    } finally {
      busy.delete(client)
      client.off('error', ignore)
      client.release()
    }
  }

  const db: Database = {
    query: (sql, values) => use((calls) => calls.query(sql, values)),
    exec: (sql) => use((calls) => calls.exec(sql)),
    transaction: (work) =>
      use(async (calls) => {
        try {
          await calls.exec('begin')
          const result = await work(calls)
          await calls.exec('commit')
          return result
        } catch (error) {
          await calls.exec('rollback').catch(() => {})
          throw error
        }
      }),
    async listen(channel, hear) {
      listeners.set(channel, hear)
      await line?.ear.query(`listen ${channel}`)
    },
  }

  await begin()
  return {
    db,
    async close() {
      isClosed = true
      const { ear, pool } = line ?? {}
      await pool?.end()
      // Send a query first: if the database doesn't answer it in time, `end` cuts the connection instead of waiting for
      // ever.
      await ear?.query('select 1').catch(() => {})
      await ear?.end()
    },
  }
}

/**
 * Makes sure that the database's user may switch to the players' roles, `anon` and `authenticated`. Having created
 * these roles, perhaps for another database, isn't enough.
 */
async function joinPlayers(db: Database): Promise<void> {
  try {
    for (const role of ['anon', 'authenticated'] as const) await actAs(db, { role }, async () => {})
  } catch {
    await db.exec(`do $$ begin
      grant anon, authenticated to current_user;
    exception when insufficient_privilege then
      raise exception 'its user may not act as players: as a superuser, grant anon, authenticated to %',
        quote_ident(current_user);
    end $$`)
  }
}

/**
 * Opens the PostgreSQL database at `url`. If it is new, copies everything from the embedded database in `folder` into
 * it.
 */
export async function openPostgres(
  url: string,
  folder?: string,
): Promise<OpenedDatabase & { secret: string }> {
  let opened: OpenedDatabase | undefined
  try {
    opened = await connect(url)
    // Set up the players' database roles first, since this can fail: once the folder has been copied, the server no
    // longer opens it.
    await migrate(opened.db, new Set(['hosted.sql']))
    await joinPlayers(opened.db)
    const secret = await importFolder(opened.db, folder)
    await migrate(opened.db)
    return { ...opened, secret }
  } catch (error) {
    await opened?.close()
    if (error instanceof FolderProblem) throw error
    throw new Error(`the database of DATABASE_URL can’t be used: ${errorMessageOf(error)}`)
  }
}
