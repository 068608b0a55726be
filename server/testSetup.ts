import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { openDatabase } from './database.ts'
import { openPostgres } from './postgres.ts'
import { makeDatabase, testDatabaseUrl } from './testDatabases.ts'

const ENGINE = '../node_modules/@electric-sql/pglite/package.json'
const KEPT = fileURLToPath(new URL('../node_modules/.cache/quorvel/', import.meta.url))

/** A hash of everything that goes into a new database. */
async function fingerprint(): Promise<string> {
  const migrations = await readdir(new URL('./migrations/', import.meta.url))
  const files = [ENGINE, 'database.ts', 'hosted.sql', ...migrations.map((name) => `migrations/${name}`)]
  const hash = createHash('sha256')
  for (const file of files) hash.update(file).update(await readFile(new URL(file, import.meta.url)))
  return hash.digest('hex')
}

/**
 * Runs once, before all tests. Creates a new database for the test servers to copy, since creating one for each would
 * take seconds.
 */
export default async function setUp(): Promise<(() => Promise<void>) | undefined> {
  const folder = join(KEPT, await fingerprint())
  if (!existsSync(folder)) {
    await mkdir(KEPT, { recursive: true })
    const older = (await readdir(KEPT)).filter((name) => !name.includes('.'))
    for (const name of older) await rm(join(KEPT, name), { recursive: true })
    // Create the database in a folder of its own: another test run may be creating one at the same time.
    const made = `${folder}.${process.pid}`
    const { db, close } = await openDatabase(made)
    const packed = await db.dumpDataDir('none')
    await close()
    await writeFile(join(made, 'postgres.tar'), packed.stream())
    await rename(made, folder).catch(async (error) => {
      if (!existsSync(folder)) throw error
      await rm(made, { recursive: true })
    })
  }
  process.env.QUORVEL_NEW_DATABASE = folder
  if (!testDatabaseUrl) return undefined
  const { name, url, drop } = await makeDatabase()
  await (await openPostgres(url)).close()
  process.env.QUORVEL_NEW_POSTGRES = name
  return drop
}
