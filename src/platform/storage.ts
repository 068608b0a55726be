/*
 * Keeps texts by key in one SQLite table, over a connection that is opened on first use and then
 * shared. Writes pass through a queue, and those with several changes also through an exclusive
 * transaction. Reads go straight to the database with retries, so one that starts while a write is
 * still queued can return the older text.
 */
import { openDatabaseAsync, type SQLiteDatabase } from 'expo-sqlite'
import { readWithRetries } from './readWithRetries'
import { createSerialQueue } from './serialQueue'
import type { TextChanges, TextStore } from './textStore'

let opening: Promise<SQLiteDatabase> | null = null

function database(): Promise<SQLiteDatabase> {
  // The promise is stored rather than the database, so calls that come while it is opening share
  // one connection and one table setup.
  opening ??= openDatabaseAsync('quorvel.db').then(async (db) => {
    await db.execAsync(
      'PRAGMA journal_mode = WAL; CREATE TABLE IF NOT EXISTS texts (key TEXT PRIMARY KEY, value TEXT NOT NULL)',
    )
    return db
  })
  // If the database can't be opened, the next call tries again.
  opening.catch(() => {
    opening = null
  })
  return opening
}

const SET =
  'INSERT INTO texts (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value'
const REMOVE = 'DELETE FROM texts WHERE key = ?'

/**
 * Runs one write at a time: a transaction has its own connection, and the database refuses a write while another
 * connection is writing.
 */
const inTurn = createSerialQueue()

async function readAll(
  from: Pick<SQLiteDatabase, 'getAllAsync'>,
  keys: readonly string[],
): Promise<(string | null)[]> {
  if (keys.length === 0) return []
  const marks = keys.map(() => '?').join(',')
  const rows = await from.getAllAsync<{ key: string; value: string }>(
    `SELECT key, value FROM texts WHERE key IN (${marks})`,
    ...keys,
  )
  // Rows come in no promised order, and absent keys have none. With only `a` stored as `1`, the
  // keys `b`, `a`, `a` give null, `1`, `1`.
  const found = new Map(rows.map((row) => [row.key, row.value]))
  return keys.map((key) => found.get(key) ?? null)
}

async function write(to: SQLiteDatabase, changes: TextChanges): Promise<void> {
  for (const [key, value] of changes) {
    if (value === null) await to.runAsync(REMOVE, key)
    else await to.runAsync(SET, key, value)
  }
}

export const storage: TextStore = {
  get: (key) =>
    readWithRetries(async () => {
      const row = await (await database()).getFirstAsync<{ value: string }>(
        'SELECT value FROM texts WHERE key = ?',
        key,
      )
      return row?.value ?? null
    }),
  set: (key, value) => storage.setMany([[key, value]]),
  remove: (key) => storage.setMany([[key, null]]),
  getMany: (keys) => readWithRetries(async () => readAll(await database(), keys)),
  setMany: (changes) =>
    inTurn(async () => {
      const db = await database()
      // Several changes are stored together or not at all. A single statement is atomic by itself,
      // and an empty list writes nothing.
      await (changes.length > 1
        ? db.withExclusiveTransactionAsync((connection) => write(connection, changes))
        : write(db, changes))
    }),
  edit: (keys, next) =>
    inTurn(async () => {
      const db = await database()
      // Reading inside the transaction keeps other writes from coming between the texts that
      // `next` sees and its changes. If `next` throws, nothing is stored.
      await db.withExclusiveTransactionAsync(async (connection) =>
        write(connection, next(await readAll(connection, keys))),
      )
    }),
  keys: (prefix) =>
    readWithRetries(async () => {
      // `LIKE` would take `%` and `_` in a prefix as wildcards; comparing the first characters
      // takes them literally.
      const rows = await (await database()).getAllAsync<{ key: string }>(
        'SELECT key FROM texts WHERE substr(key, 1, ?) = ? ORDER BY key',
        prefix.length,
        prefix,
      )
      return rows.map((row) => row.key)
    }),
}
