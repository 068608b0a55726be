import { existsSync } from 'node:fs'
import { networkInterfaces } from 'node:os'
import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { openCityDatabase } from './cities.ts'
import { errorMessageOf, openMailer } from './mailer.ts'
import { startServer } from './server.ts'

const project = fileURLToPath(new URL('..', import.meta.url))
const env = process.env

// If there is no room for its log, the server goes on: phones in a battle don't need the disk.
for (const log of [process.stdout, process.stderr]) log.on('error', () => {})

function end(reason: string): never {
  console.error(reason)
  process.exit(1)
}

function readOptions() {
  try {
    return parseArgs({
      options: {
        port: { type: 'string', default: env.PORT ?? '4300' },
        data: { type: 'string', default: env.DATA_DIR ?? '.data' },
        web: { type: 'string', default: 'dist/web' },
        // With 0.0.0.0, phones in the home network can reach the server.
        host: { type: 'string', default: env.LISTEN_ADDRESS ?? '127.0.0.1' },
      },
    }).values
  } catch (error) {
    return end(`${(error as Error).message} (there are --port, --data and --host)`)
  }
}
const given = readOptions()

function keysOf(provider: string) {
  const id = env[`${provider}_CLIENT_ID`]
  const secret = env[`${provider}_CLIENT_SECRET`]
  return id && secret ? { id, secret } : undefined
}

/** Reads "48.14, 11.58, Munich"; the name is optional. */
function placeOf(text: string | undefined) {
  if (!text) return undefined
  const [lat = '', lng = '', ...name] = text.split(',').map((part) => part.trim())
  const place = {
    lat: Number(lat || Number.NaN),
    lng: Number(lng || Number.NaN),
    city: name.join(', ') || undefined,
  }
  if (Math.abs(place.lat) <= 90 && Math.abs(place.lng) <= 180) return place
  return end('PLACE has to be a latitude, a longitude and a name, for example "48.14, 11.58, Munich".')
}

const cities = env.CITY_DATABASE
  ? await openCityDatabase(resolve(project, env.CITY_DATABASE)).catch((error: Error) =>
      end(`CITY_DATABASE has to be the file of a city database: ${error.message}`),
    )
  : undefined

function mailerOf(url: string | undefined, from: string | undefined) {
  if (!url) return undefined
  if (!from?.includes('@'))
    return end(
      'SMTP_URL needs MAIL_FROM, the address that the codes come from, for example codes@example.org.',
    )
  try {
    if (/^smtps?:\/\/[^/#]+\/?$/.test(url)) return openMailer(url, from)
  } catch {
    // Don't show the error: its message may contain the password.
  }
  return end(
    'SMTP_URL has to be like smtps://name:password@mail.example.org, with %2F, %3F and %23 for / ? # in name and password.',
  )
}
const mailer = mailerOf(env.SMTP_URL, env.MAIL_FROM)

/**
 * Other host names of this server, perhaps given as URLs. Empty names are left out: they would let in pages whose
 * origin is "null".
 */
const hostNames = (env.HOST_NAMES?.toLowerCase().match(/[^\s,]+/g) ?? [])
  .map((name) => name.replace(/^.*:\/\/|[:/].*$/g, ''))
  .filter(Boolean)

const webDir = resolve(project, given.web)
const server = await startServer({
  port: Number(given.port),
  dataDir: resolve(project, given.data),
  databaseUrl: env.DATABASE_URL,
  webDir,
  host: given.host,
  hostNames,
  cities,
  sendMail: mailer?.send,
  place: placeOf(env.PLACE),
  secret: env.TOKEN_SECRET,
  providerKeys: { google: keysOf('GOOGLE'), discord: keysOf('DISCORD') },
}).catch((error: NodeJS.ErrnoException) =>
  end(
    error.code === 'EADDRINUSE'
      ? `Quorvel can't start: port ${given.port} is taken. PORT sets another one, and DATA_DIR another folder for the data.`
      : `Quorvel can't start: ${error.message}`,
  ),
)

// Tells `npm start` that the server runs: from now on, it is restarted if it fails.
process.send?.('runs')
console.log(`Quorvel  ${server.url}`)
if (given.host === '0.0.0.0')
  for (const { family, internal, address } of Object.values(networkInterfaces()).flatMap(
    (list) => list ?? [],
  ))
    if (family === 'IPv4' && !internal) console.log(`Phones   http://${address}:${new URL(server.url).port}`)
if (!mailer) console.log(`Codes    ${server.url}/outbox`)
console.log(`Reports  ${server.url}/reports`)
// Don't stop the server if it can't send emails: battles don't need them.
mailer?.check().then(
  () => console.log(`Codes    by email from ${env.MAIL_FROM}`),
  (error) => console.error(`Codes can’t be emailed with this SMTP_URL: ${errorMessageOf(error)}`),
)
if (!existsSync(webDir)) console.log(`There is no web app in ${webDir} yet.`)

let isEnding = false
function endInOrder() {
  if (isEnding) return
  isEnding = true
  server.close().finally(() => process.exit())
}
// Handle only the first Ctrl+C, so that a second one ends the server at once.
process.once('SIGINT', endInOrder)
// These signals may arrive twice, since a parent process such as npm may pass them on. With `once`, the second signal
// would end the server before it has closed.
for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, endInOrder)
