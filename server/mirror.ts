import { readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { type Database, openDatabase } from './database.ts'
import { openPostgres } from './postgres.ts'

// Imports tournament results that others have collected. Ask them for permission first.

/** Events come before their placings, which refer to them. */
const TABLES = [
  'tourney_events',
  'tourney_placings',
  'meta_faction_stats',
  'lh_faction_matchups_season',
  'lh_disposition_matchups_season',
  'lh_weekends',
]

async function readRows(folder: string, table: string): Promise<object[]> {
  const file = `${table}.json`
  const text = await readFile(join(folder, file), 'utf8').catch(() => {
    throw new Error(`There is no ${file} in ${folder}. For a table without rows it holds [].`)
  })
  let rows: unknown
  try {
    rows = JSON.parse(text)
  } catch {
    throw new Error(`${file} is not JSON.`)
  }
  if (!Array.isArray(rows)) throw new Error(`${file} does not hold a list.`)
  return rows
}

/**
 * Replaces the tournament results in the database with those from the JSON files in `folder`. If anything fails, the
 * old results stay. Returns the new number of rows.
 */
export async function importTournamentResults(db: Database, folder: string): Promise<number> {
  const tables: [string, object[]][] = []
  for (const table of TABLES) tables.push([table, await readRows(folder, table)])
  const count = tables.reduce((sum, [, rows]) => sum + rows.length, 0)
  await db.transaction(async (tx) => {
    for (const table of [...TABLES].reverse()) await tx.exec(`delete from public.${table}`)
    for (const [table, rows] of tables)
      await tx
        .query(
          `insert into public.${table} select * from json_populate_recordset(null::public.${table}, $1::text::json)`,
          [JSON.stringify(rows)],
        )
        .catch((error: Error) => {
          throw new Error(`${table}.json: ${error.message}`)
        })
    await tx.query(
      `insert into public.app_config values ('tournament_results', $1::text::jsonb)
        on conflict (key) do update set value = excluded.value`,
      [JSON.stringify({ enabled: count > 0 })],
    )
  })
  return count
}

async function main() {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: { data: { type: 'string', default: process.env.DATA_DIR ?? '.data' } },
  })
  if (positionals.length !== 1) throw new Error('Name the folder with the files: npm run mirror -- FOLDER')
  const project = fileURLToPath(new URL('..', import.meta.url))
  const folder = resolve(project, values.data)
  const url = process.env.DATABASE_URL
  const { db, close } = await (url ? openPostgres(url, folder) : openDatabase(folder))
  try {
    console.log(`${await importTournamentResults(db, positionals[0]!)} rows taken over.`)
  } finally {
    await close()
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url))
  main().catch((error: Error) => {
    console.error(`Nothing was changed: ${error.message}`)
    process.exitCode = 1
  })
