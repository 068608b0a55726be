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

/** The embedded database, or a separate PostgreSQL (postgres.ts). */
export interface Database extends Transaction {
  transaction<T>(work: (tx: Transaction) => Promise<T>): Promise<T>
  /** Calls `hear` with each notice on a channel, and with an empty text if some notices may have been missed. */
  listen(channel: string, hear: (notice: string) => void): Promise<unknown>
}

const isWindows = process.platform === 'win32'

/** The sender of a request, read from a verified access token; without one, the anonymous role. */
export interface TokenClaims {
  role: 'anon' | 'authenticated'
  sub?: string
  session_id?: string
  exp?: number
}

/** Thrown to refuse a request. The client receives these fields in the answer. */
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

/** Thrown if a data folder can't be used. */
export class FolderProblem extends Error {}

/**
 * Path of a file that marks a folder whose rows were moved to another database: opened by mistake, the folder would
 * show players old data.
 */
export const importedFolderMarkerPath = (folder: string): string => join(folder, 'taken-over.txt')

/**
 * Locks a folder: two processes in it destroy the database, and PGlite itself doesn't check. The lock is a socket,
 * since that, unlike a file with a process id, is released however the process ends.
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

/**
 * Locks a folder with a long path. The lock is a socket, whose path may only have some 100 characters, so it is created
 * through a short link to the folder.
 */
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

/** The path of the lock on Windows, where sockets have a namespace of their own. */
const pipeOf = (folder: string) =>
  `\\\\.\\pipe\\quorvel-${createHash('sha256').update(resolve(folder)).digest('hex')}`

/**
 * The free space that the database needs, in bytes. The database grows by 16 MB at a time; if it can't, it hangs for
 * good, and the whole server with it.
 */
const LEAST_FREE_BYTES = 64 * 1024 * 1024

/**
 * Whether the folder's disk has too little room for the database to go on. Some shared disks report only zeros, and
 * don't count as full.
 */
export const isDiskFull = (folder: string): Promise<boolean> =>
  statfs(folder).then(
    ({ blocks, bavail, bsize }) => blocks > 0 && bavail * bsize < LEAST_FREE_BYTES,
    () => false,
  )

/**
 * Makes sure that a change is on the disk before it is confirmed. PGlite leaves the time and order of writes to the
 * system, so after a power cut its folder might not open any more.
 */
class SyncedFiles extends NodeFS {
  override async init(...given: Parameters<NodeFS['init']>) {
    const { emscriptenOpts } = await super.init(...given)
    emscriptenOpts.preRun!.push(({ NODEFS, FS }) => {
      NODEFS.stream_ops.fsync = ({ nfd, node }: { nfd: number; node: { mode: number } }) => {
        // Windows can sync only files, not folders.
        if (!isWindows || FS.isFile(node.mode)) NODEFS.tryFSOperation(() => fdatasyncSync(nfd))
      }
    })
    // Called, for example, if a memory card can't be written any more. The next statement would never end, so the
    // server exits.
    emscriptenOpts.onAbort = () => {
      console.error('The database has broken off. Can its disk be written?')
      process.exit(1)
    }
    return { emscriptenOpts }
  }
}
const SYNCED = [...PGlite.defaultStartParams, '-c', 'fsync=on', '-c', 'wal_sync_method=fsync']

/**
 * Sends binary data as bytes. As text, which is the library's default, three pictures would hold up everybody for a
 * second.
 */
const AS_BYTES: PGliteOptions = { serializers: { [types.BYTEA]: (data) => data } }

/** Creates a new database beside its final path, and moves it there once it is completely on the disk. */
async function begin(dataDir: string): Promise<void> {
  const next = `${dataDir}.new`
  await rm(next, { recursive: true, force: true })
  const db = await PGlite.create(next)
  await db.close()
  // Write everything to the disk now. Where this program is missing, the system does so by itself within half a minute.
  spawnSync('sync')
  await rename(next, dataDir)
}

export interface OpenedDatabase {
  db: Database
  close(): Promise<void>
}

/** Opens the database (in memory without a folder) and runs the migrations that it has not seen yet. */
export async function openDatabase(folder?: string): Promise<OpenedDatabase & { db: PGlite }> {
  const opened = await openDatabaseAsIs(folder)
  await migrate(opened.db)
  return opened
}

/** Opens the database without running any migrations. */
export async function openDatabaseAsIs(folder?: string): Promise<OpenedDatabase & { db: PGlite }> {
  if (folder) await mkdir(folder, { recursive: true, mode: 0o700 })
  if (folder && existsSync(importedFolderMarkerPath(folder)))
    throw new FolderProblem(
      `a database has taken over ${folder}: set DATABASE_URL to its address, or delete ${importedFolderMarkerPath(folder)} to use the folder as it was then`,
    )
  if (folder && (await isDiskFull(folder))) throw new FolderProblem(`the disk of ${folder} is full`)
  const held = folder ? await hold(folder) : undefined
  const dataDir = folder && join(folder, 'postgres')
  // Copy a prepared database in tests: they open dozens, and creating each one would take much longer.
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

/** Names of the migrations that have already run on a database. */
export async function migrationsOf(db: Database): Promise<Set<string>> {
  await db.exec(
    'create schema if not exists local; create table if not exists local.migrations (name text primary key)',
  )
  const { rows } = await db.query<{ name: string }>('select name from local.migrations')
  return new Set(rows.map(({ name }) => name))
}

/** Runs the migrations that a database hasn't seen yet, or only those of them that are `wanted`. */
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
  // Add triggers that report changes in the publication's tables. The hosted service reports them without triggers.
  await db.exec(`do $$ declare t record; begin
    for t in select * from pg_publication_tables where pubname = 'supabase_realtime' loop
      execute format('create or replace trigger changed after insert or update or delete on %I.%I
        for each row execute function auth.changed()', t.schemaname, t.tablename);
    end loop; end $$`)
}

const DAY_MS = 24 * 3_600_000
const LOOK_MS = 5 * 60_000
/**
 * Size of the write-ahead log, in bytes, from which a checkpoint clears it. A checkpoint blocks all requests, for two
 * seconds on a slow memory card.
 */
const LONG_LOG = 64 << 20

/**
 * Vacuums all tables now and once a day, and runs a checkpoint once the write-ahead log is long: this database does
 * neither by itself. Goes table by table, so that requests are answered in between. Returns the function that ends it.
 */
export function startMaintenance(db: Database, folder: string): () => Promise<void> {
  let ended = false
  const mayGoOn = async () => !ended && !(await isDiskFull(folder))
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
export function actAs<T>(
  db: Database,
  claims: TokenClaims,
  work: (tx: Transaction) => Promise<T>,
): Promise<T> {
  return db.transaction(async (tx) => {
    await tx.query(`select set_config('role', $1, true), set_config('request.jwt.claims', $2, true)`, [
      claims.role,
      JSON.stringify(claims),
    ])
    return work(tx)
  })
}
