import pg from 'pg'
import { openPostgres } from './postgres.ts'

/** The address of a PostgreSQL for tests, whose user may do everything there. */
export const { TEST_DATABASE_URL: testDatabaseUrl = '' } = process.env

const addressOf = (name: string) => Object.assign(new URL(testDatabaseUrl), { pathname: name }).href

export async function runOnPostgres(...statements: string[]): Promise<void> {
  const client = new pg.Client(testDatabaseUrl)
  await client.connect()
  for (const statement of statements) await client.query(statement)
  await client.end()
}

const nameOne = () => `quorvel_${crypto.randomUUID().replaceAll('-', '')}`

/** Creates an empty database, or a copy of a template; `drop` deletes it again. */
export async function makeDatabase(template = 'template0') {
  const name = nameOne()
  await runOnPostgres(`create database ${name} template ${template}`)
  return { name, url: addressOf(name), drop: () => runOnPostgres(`drop database ${name} with (force)`) }
}

/**
 * Opens a PostgreSQL database for one test server, instead of an embedded one. It is a copy of a template that already
 * has all tables.
 */
export async function openDatabaseCopy() {
  const { url, drop } = await makeDatabase(process.env.QUORVEL_NEW_POSTGRES)
  const { db, close } = await openPostgres(url)
  return { db, close: () => close().then(drop) }
}
