import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import {
  type Database,
  importedFolderMarkerPath,
  migrate,
  migrationsOf,
  openDatabaseAsIs,
  type Transaction,
} from './database.ts'

/** Characters that are copied at a time. Most rows hold a few words, and some a picture of 5 MB. */
const PIECE = 1 << 20
/** The most rows that are copied at a time. The next rows may be long, and thousands of long ones would time out. */
const MOST_ROWS = 500

async function copyTable(from: Transaction, to: Transaction, name: string): Promise<number> {
  await from.exec(`declare found cursor for select _row::text as row from ${name} _row`)
  let [copied, next] = [0, 1]
  for (;;) {
    const { rows } = await from.query<{ row: string }>(`fetch ${next} from found`)
    const texts = rows.map(({ row }) => row)
    if (!texts.length) break
    await to.query(`insert into ${name} select * from unnest($1::${name}[])`, [texts])
    copied += texts.length
    const size = texts.reduce((sum, text) => sum + text.length, 0)
    next = Math.max(1, Math.min(2 * next, MOST_ROWS, Math.floor((next * PIECE) / size)))
  }
  await from.exec('close found')
  return copied
}

/** Replaces the rows of the database `to` with those of `from`. Returns how many were copied. */
async function copyRows(from: Transaction, to: Transaction): Promise<number> {
  const { rows: tables } = await from.query<{ name: string }>(`
    select format('%I.%I', schemaname, tablename) as name from pg_tables
    where schemaname not in ('pg_catalog', 'information_schema', 'local')`)
  // Older rows may break limits that only apply to new ones. They are copied as they are, so these limits are lifted
  // during the copy.
  const { rows: limits } = await to.query<{ drop: string; add: string }>(`
    select format('alter table %s drop constraint %I', conrelid::regclass, conname) as drop,
      format('alter table %s add constraint %I %s', conrelid::regclass, conname, pg_get_constraintdef(oid)) as add
    from pg_constraint where not convalidated`)
  const { rows: links } = await to.query<{ change: string }>(`
    select format('alter table %s alter constraint %I', conrelid::regclass, conname) as change
    from pg_constraint where contype = 'f' and convalidated`)
  const alterAll = async (triggers: string, constraints: string) => {
    for (const { name } of tables) await to.exec(`alter table ${name} ${triggers} trigger user`)
    for (const { change } of links) await to.exec(`${change} ${constraints}`)
  }
  for (const { drop } of limits) await to.exec(drop)
  await alterAll('disable', 'deferrable initially deferred')
  await to.exec(`truncate ${tables.map(({ name }) => name)}`)
  let copied = 0
  for (const { name } of tables) copied += await copyTable(from, to, name)
  await to.exec('set constraints all immediate')
  await alterAll('enable', 'not deferrable')
  for (const { add } of limits) await to.exec(add)
  return copied
}

/**
 * Copies the data from `folder` into a database that is used for the first time. Returns the secret that signs the
 * access tokens.
 */
export async function importFolder(db: Database, folder?: string): Promise<string> {
  await migrationsOf(db)
  await db.exec('create table if not exists local.secret (value text not null)')
  const { rows } = await db.query<{ value: string }>('select value from local.secret')
  if (rows[0]) return rows[0].value
  const begin = (tx: Transaction, secret: string) =>
    tx.query('insert into local.secret values ($1)', [secret])
  const drawn = randomBytes(32).toString('base64url')
  if (!folder || !existsSync(join(folder, 'postgres'))) {
    await begin(db, drawn)
    console.log('The database is new: it holds no accounts yet.')
    return drawn
  }
  const secret = await readFile(join(folder, 'secret'), 'utf8').catch(() => drawn)
  const old = await openDatabaseAsIs(folder)
  try {
    console.log(`The database takes over what ${folder} holds …`)
    await migrate(db, await migrationsOf(old.db))
    const copied = await old.db.transaction((from) =>
      db.transaction(async (to) => {
        await begin(to, secret)
        return copyRows(from, to)
      }),
    )
    await writeFile(
      importedFolderMarkerPath(folder),
      'A database has taken over what this folder holds. While this file is here, the server doesn’t open the folder.\n',
    )
    console.log(`All ${copied} rows are there. The folder stays as it was.`)
  } finally {
    await old.close()
  }
  return secret
}
