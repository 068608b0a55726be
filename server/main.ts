import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { startServer } from './server.ts'

const project = fileURLToPath(new URL('..', import.meta.url))
const env = process.env

function keysOf(provider: string) {
  const id = env[`${provider}_CLIENT_ID`]
  const secret = env[`${provider}_CLIENT_SECRET`]
  return id && secret ? { id, secret } : undefined
}

const webDir = resolve(project, env.WEB_DIR ?? 'dist')
const server = await startServer({
  port: Number(env.PORT ?? 4300),
  dataDir: resolve(project, env.DATA_DIR ?? '.data'),
  webDir,
  secret: env.TOKEN_SECRET,
  providerKeys: { google: keysOf('GOOGLE'), discord: keysOf('DISCORD') },
})

console.log(`Quorvel  ${server.url}`)
console.log(`Codes    ${server.url}/outbox`)
if (!existsSync(webDir)) console.log(`There is no web app in ${webDir} yet.`)

for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, () => server.close().finally(() => process.exit()))
