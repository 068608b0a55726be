import { openDatabaseAsync, type SQLiteDatabase } from 'expo-sqlite'
import type { TextStore } from './textStore'
import { createTurns } from './turns'

let opening: Promise<SQLiteDatabase> | null = null

function database(): Promise<SQLiteDatabase> {
  opening ??= openDatabaseAsync('quorvel.db').then(async (db) => {
    await db.execAsync(
      'PRAGMA journal_mode = WAL; CREATE TABLE IF NOT EXISTS texts (key TEXT PRIMARY KEY, value TEXT NOT NULL)',
    )
    return db
  })
  // A failed opening is tried again by the next call.
  opening.catch(() => {
    opening = null
  })
  return opening
}

const SET =
  'INSERT INTO texts (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value'
const REMOVE = 'DELETE FROM texts WHERE key = ?'

/** A transaction has a connection of its own, and the database refuses who writes while another one does. */
const inTurn = createTurns()

export const storage: TextStore = {
  async get(key) {
    const row = await (await database()).getFirstAsync<{ value: string }>(
      'SELECT value FROM texts WHERE key = ?',
      key,
    )
    return row?.value ?? null
  },
  set: (key, value) => storage.setMany([[key, value]]),
  remove: (key) => storage.setMany([[key, null]]),
  async getMany(keys) {
    if (keys.length === 0) return []
    const marks = keys.map(() => '?').join(',')
    const rows = await (await database()).getAllAsync<{ key: string; value: string }>(
      `SELECT key, value FROM texts WHERE key IN (${marks})`,
      ...keys,
    )
    const found = new Map(rows.map((row) => [row.key, row.value]))
    return keys.map((key) => found.get(key) ?? null)
  },
  setMany: (entries) =>
    inTurn(async () => {
      const db = await database()
      const write = async (connection: SQLiteDatabase) => {
        for (const [key, value] of entries) {
          if (value === null) await connection.runAsync(REMOVE, key)
          else await connection.runAsync(SET, key, value)
        }
      }
      await (entries.length > 1 ? db.withExclusiveTransactionAsync(write) : write(db))
    }),
  async keys(prefix) {
    const rows = await (await database()).getAllAsync<{ key: string }>(
      'SELECT key FROM texts WHERE substr(key, 1, ?) = ? ORDER BY key',
      prefix.length,
      prefix,
    )
    return rows.map((row) => row.key)
  },
}
