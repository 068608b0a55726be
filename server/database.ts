import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, fdatasyncSync } from 'node:fs'
import { cp, mkdir, mkdtemp, readdir, readFile, rename, rm, statfs, symlink } from 'node:fs/promises'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { PGlite, type PGliteOptions, types } from '@electric-sql/pglite'
import { NodeFS } from '@electric-sql/pglite/nodefs'

export interface Transaction {
  query<T>(sql: string, values?: unknown[]): Promise<{ rows: T[]; affectedRows?: number }>
  /** Runs any number of statements. */
  exec(sql: string): Promise<unknown>
}

/** The embedded database, or one of its own (postgres.ts). */
export interface Database extends Transaction {
  transaction<T>(work: (tx: Transaction) => Promise<T>): Promise<T>
  /** Hears the notices of a channel, and an empty one where some may have been missed. */
  listen(channel: string, hear: (notice: string) => void): Promise<unknown>
}

const isWindows = process.platform === 'win32'

/** Who calls: read from a checked access token; without one, the anonymous role. */
export interface Claims {
  role: 'anon' | 'authenticated'
  sub?: string
  session_id?: string
  exp?: number
}

/** A request that is refused: what the client library reads as its error record. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly detail?: string,
    readonly hint?: string,
  ) {
    super(message)
  }
}

/** Why a folder can't be used. */
export class FolderProblem extends Error {}

/** Lies in a folder whose rows have gone to another database: opened by mistake, it would show players what was then. */
export const takenOverIn = (folder: string): string => join(folder, 'taken-over.txt')

/**
 * Two processes on one folder destroy the database, and PGlite itself does not look. A socket tells that the
 * folder is taken; unlike a file with a process id it is free again however the process ended.
 */
async function holdFolder(folder: string, path: string): Promise<Server> {
  const taken = await new Promise<boolean>((resolve) => {
    const probe = connect(path)
    probe.on('error', () => resolve(false))
    probe.on('connect', () => {
      probe.destroy()
      resolve(true)
    })
  })
  if (taken) throw new FolderProblem(`${folder} is in use by another process`)
  if (!isWindows) await rm(path, { force: true })
  return new Promise((resolve, reject) => {
    const server = createServer().on('error', reject)
    server.listen(path, () => resolve(server.unref()))
  })
}

/** The system cuts a socket's path after some 100 letters: in a folder further down it is reached over a link. */
async function holdByLink(folder: string): Promise<Server> {
  const links = await mkdtemp(join(tmpdir(), 'quorvel-'))
  try {
    await symlink(resolve(folder), join(links, 'data'))
    return await holdFolder(folder, join(links, 'data', 'in-use'))
  } finally {
    await rm(links, { recursive: true })
  }
}

function hold(folder: string): Promise<Server> {
  const path = isWindows ? pipeOf(folder) : join(folder, 'in-use')
  return isWindows || Buffer.byteLength(path) < 100 ? holdFolder(folder, path) : holdByLink(folder)
}

/** Windows keeps its sockets in a place of their own. */
const pipeOf = (folder: string) =>
  `\\\\.\\pipe\\quorvel-${createHash('sha256').update(resolve(folder)).digest('hex')}`

/** The database takes 16 MB more at a time. Where it doesn't get them, it hangs for good, and the whole server with it. */
const ROOM = 64 * 1024 * 1024

/** Whether the disk of a folder has too little room for the database to go on. Some shared ones don't tell: all is 0. */
export const isFull = (folder: string): Promise<boolean> =>
  statfs(folder).then(
    ({ blocks, bavail, bsize }) => blocks > 0 && bavail * bsize < ROOM,
    () => false,
  )

/**
 * PGlite leaves it to the system when something reaches the disk, and in what order: after a power cut its folder may
 * not open any more. Here a change is on the disk once it is answered.
 */
class SyncedFiles extends NodeFS {
  override async init(...given: Parameters<NodeFS['init']>) {
    const { emscriptenOpts } = await super.init(...given)
    emscriptenOpts.preRun!.push(({ NODEFS, FS }) => {
      NODEFS.stream_ops.fsync = ({ nfd, node }: { nfd: number; node: { mode: number } }) => {
        // Windows does it for files alone.
        if (!isWindows || FS.isFile(node.mode)) NODEFS.tryFSOperation(() => fdatasyncSync(nfd))
      }
    })
    // As with a card that can't be written any more. The next statement would never end.
    emscriptenOpts.onAbort = () => {
      console.error('The database has broken off. Can its disk be written?')
      process.exit(1)
    }
    return { emscriptenOpts }
  }
}
const SYNCED = [...PGlite.defaultStartParams, '-c', 'fsync=on', '-c', 'wal_sync_method=fsync']

/** Written out, as the library does it, three pictures would hold up everybody for a second. */
const AS_BYTES: PGliteOptions = { serializers: { [types.BYTEA]: (data) => data } }

/** Makes a new database beside its place, which it takes once it is whole on the disk. */
async function begin(dataDir: string): Promise<void> {
  const next = `${dataDir}.new`
  await rm(next, { recursive: true, force: true })
  const db = await PGlite.create(next)
  await db.close()
  // Where there is no such program, the system does it within half a minute.
  spawnSync('sync')
  await rename(next, dataDir)
}

export interface Opened {
  db: Database
  close(): Promise<void>
}

/** Opens the database (in memory without a folder) and runs the migrations that it has not seen yet. */
export async function openDatabase(folder?: string): Promise<Opened & { db: PGlite }> {
  const opened = await openFolder(folder)
  await migrate(opened.db)
  return opened
}

/** Opens the database as it is. */
export async function openFolder(folder?: string): Promise<Opened & { db: PGlite }> {
  if (folder) await mkdir(folder, { recursive: true, mode: 0o700 })
  if (folder && existsSync(takenOverIn(folder)))
    throw new FolderProblem(
      `a database has taken over ${folder}: set DATABASE_URL to its address, or delete ${takenOverIn(folder)} to use the folder as it was then`,
    )
  if (folder && (await isFull(folder))) throw new FolderProblem(`the disk of ${folder} is full`)
  const held = folder ? await hold(folder) : undefined
  const dataDir = folder && join(folder, 'postgres')
  // Tests open dozens of new ones, and a copy stands much sooner.
  const { QUORVEL_NEW_DATABASE: copied } = process.env
  if (dataDir && !existsSync(dataDir))
    await (copied ? cp(join(copied, 'postgres'), dataDir, { recursive: true }) : begin(dataDir))
  const loadDataDir =
    copied && !dataDir ? new Blob([await readFile(join(copied, 'postgres.tar'))]) : undefined
  const db = await PGlite.create(
    dataDir
      ? { fs: new SyncedFiles(dataDir), startParams: SYNCED, ...AS_BYTES }
      : { loadDataDir, ...AS_BYTES },
  )
  return {
    db,
    async close() {
      await db.close()
      held?.close()
    },
  }
}

/** The migrations that a database has seen. */
export async function migrationsOf(db: Database): Promise<Set<string>> {
  await db.exec(
    'create schema if not exists local; create table if not exists local.migrations (name text primary key)',
  )
  const { rows } = await db.query<{ name: string }>('select name from local.migrations')
  return new Set(rows.map(({ name }) => name))
}

/** Runs the migrations that a database has not seen yet, or those of them that another one has. */
export async function migrate(db: Database, wanted?: Set<string>): Promise<void> {
  const done = await migrationsOf(db)
  const folder = new URL('./migrations/', import.meta.url)
  const names = (await readdir(folder)).filter((name) => name.endsWith('.sql')).sort()
  const files = [new URL('./hosted.sql', import.meta.url), ...names.map((name) => new URL(name, folder))]
  for (const file of files) {
    const name = file.pathname.split('/').at(-1)!
    if (done.has(name) || wanted?.has(name) === false) continue
    await db.transaction(async (tx) => {
      await tx.exec(await readFile(file, 'utf8'))
      await tx.query('insert into local.migrations values ($1)', [name])
    })
  }
  // The hosted service reads the change feed from the publication; here triggers fill it.
  await db.exec(`do $$ declare t record; begin
    for t in select * from pg_publication_tables where pubname = 'supabase_realtime' loop
      execute format('create or replace trigger changed after insert or update or delete on %I.%I
        for each row execute function auth.changed()', t.schemaname, t.tablename);
    end loop; end $$`)
}

const DAY_MS = 24 * 3_600_000
const LOOK_MS = 5 * 60_000
/** To clear the log away holds up everybody, on a slow card for two seconds. */
const LONG_LOG = 64 << 20

/**
 * Clears away the old versions of rows, now and once a day, and the log of changes once it is long: the database itself
 * keeps all of them. Goes table by table, so that others are answered in between. Gives what ends it.
 */
export function keepTidy(db: Database, folder: string): () => Promise<void> {
  let ended = false
  const mayGoOn = async () => !ended && !(await isFull(folder))
  async function clearRows() {
    const tables = await db.query<{ name: string }>(
      `select format('%I.%I', schemaname, relname) as name from pg_stat_user_tables`,
    )
    for (const { name } of tables.rows) {
      if (!(await mayGoOn())) return
      await db.exec(`vacuum analyze ${name}`)
      await new Promise(setImmediate)
    }
  }
  async function clearLog() {
    if (!(await mayGoOn())) return
    const log = await db.query<{ length: number }>(
      'select (pg_current_wal_lsn() - redo_lsn)::float8 as length from pg_control_checkpoint()',
    )
    if (log.rows[0]!.length > LONG_LOG) await db.exec('checkpoint')
  }
  let work = clearRows().catch(console.error)
  const next = (task: () => Promise<void>) => {
    work = work.then(task).catch(console.error)
  }
  const timers = [setInterval(next, DAY_MS, clearRows), setInterval(next, LOOK_MS, clearLog)]
  return () => {
    ended = true
    timers.forEach(clearInterval)
    return work
  }
}

/** Runs `work` in one transaction under the caller's role, where auth.uid() is the caller's id. */
export function actAs<T>(db: Database, claims: Claims, work: (tx: Transaction) => Promise<T>): Promise<T> {
  return db.transaction(async (tx) => {
    await tx.query(`select set_config('role', $1, true), set_config('request.jwt.claims', $2, true)`, [
      claims.role,
      JSON.stringify(claims),
    ])
    return work(tx)
  })
}
