// The PostgreSQL on which some of the server's tests run: Debian's or Ubuntu's, with new data in a folder of its own.
import { spawn, spawnSync } from 'node:child_process'
import { chownSync, existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const VERSIONS = '/usr/lib/postgresql'
const OLDEST = 15

/**
 * The folder with the programs of the newest version. Looks for `initdb`, since such a folder exists even if only
 * `psql` is installed.
 */
export function findPostgres() {
  const folderOf = (version) => join(VERSIONS, version, 'bin')
  const versions = existsSync(VERSIONS) ? readdirSync(VERSIONS) : []
  const newest = Math.max(...versions.filter((version) => existsSync(join(folderOf(version), 'initdb'))))
  return newest >= OLDEST ? folderOf(String(newest)) : undefined
}

async function freePort() {
  const server = createServer()
  await new Promise((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address()
  await new Promise((resolve) => server.close(resolve))
  return port
}

/** Starts a server and returns its address, or nothing if none is installed. It ends with this program. */
export async function startPostgres() {
  const programs = findPostgres()
  if (!programs) return undefined
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-postgres-'))
  const options = { cwd: folder, stdio: ['ignore', 'ignore', 'pipe'] }
  if (process.getuid() === 0) {
    // Run PostgreSQL as the user `postgres`: it refuses to run as root.
    const idOf = (kind) => Number(spawnSync('id', [kind, 'postgres'], { encoding: 'utf8' }).stdout)
    Object.assign(options, { uid: idOf('-u'), gid: idOf('-g') })
    chownSync(folder, options.uid, options.gid)
  }
  const data = join(folder, 'data')
  // Sort texts like a hosted database, not like the embedded one.
  const ways = ['--encoding=UTF8', '--locale=C.UTF-8', '--locale-provider=icu', '--icu-locale=en-US']
  const made = spawnSync(
    join(programs, 'initdb'),
    ['-D', data, '-U', 'postgres', '-A', 'trust', '--no-sync', ...ways],
    options,
  )
  if (made.status !== 0) throw new Error(`initdb: ${made.stderr}`)
  const port = await freePort()
  const settings = [
    `port=${port}`,
    'listen_addresses=127.0.0.1',
    'unix_socket_directories=',
    'fsync=off',
    // Don't log statements that fail, since tests provoke them.
    'log_min_messages=log',
  ]
  const server = spawn(
    join(programs, 'postgres'),
    ['-D', data, ...settings.flatMap((setting) => ['-c', setting])],
    options,
  )
  process.on('exit', () => {
    server.kill('SIGQUIT')
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  })
  // Without a handler, these signals would end this program without the clean-up above.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => process.exit(1))
  let told = ''
  await new Promise((resolve, reject) => {
    server.stderr.on('data', (text) => {
      told += text
      if (told.includes('ready to accept connections')) resolve()
    })
    server.on('exit', () => reject(new Error(`postgres: ${told}`)))
  })
  return `postgres://postgres@127.0.0.1:${port}/postgres`
}
