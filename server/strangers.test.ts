import { readdirSync, readlinkSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { get, request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import WebSocket from 'ws'
import { startServer } from './server.ts'
import { codeFor, connect, signUp } from './testing.ts'

let server: Awaited<ReturnType<typeof startServer>>
let webDir: string
beforeAll(async () => {
  webDir = await mkdtemp(join(tmpdir(), 'quorvel-'))
  server = await startServer({ webDir, hostNames: ['attic.example'] })
})
afterAll(async () => {
  await server.close()
  await rm(webDir, { recursive: true })
})

interface Sender {
  headers?: Record<string, string>
  /** The network address that asks. */
  localAddress?: string
}

function statusOf(path: string, sender: Sender = {}, body?: object): Promise<number> {
  return new Promise((resolve, reject) => {
    const options = { ...sender, method: body ? 'POST' : 'GET' }
    request(`${server.url}${path}`, options, (answer) => {
      answer.resume()
      resolve(answer.statusCode!)
    })
      .on('error', reject)
      .end(body && JSON.stringify(body))
  })
}

const PHONE = { localAddress: '127.0.0.8' }
const STRANGER = { localAddress: '127.0.0.9' }

test.each<[string, Record<string, string>, number]>([
  ['localhost', {}, 200],
  ['the machine’s address', { host: '192.168.1.7:4300' }, 200],
  ['a name that was set', { host: 'attic.example' }, 200],
  ['a foreign name that points here', { host: 'evil.example:4300' }, 421],
  ['a page of another port', { origin: 'http://localhost:8081' }, 200],
  ['a foreign page', { origin: 'https://evil.example' }, 421],
])('a request by %s', async (_, headers, status) => {
  expect(await statusOf('/auth/v1/settings', { headers })).toBe(status)
  const socket = new WebSocket(`${server.url}/realtime/v1/websocket`, { headers })
  const opened = await new Promise((resolve) => {
    socket.on('open', () => resolve(true)).on('error', () => resolve(false))
  })
  expect(opened).toBe(status === 200)
  socket.terminate()
})

test('only the machine itself sees the codes', async () => {
  expect(await statusOf('/outbox')).toBe(200)
  expect(await statusOf('/outbox', { headers: { host: 'attic.example' } })).toBe(403)
  expect(await statusOf('/outbox', PHONE)).toBe(403)
})

test('who guesses has to stop, and the owner still gets in', async () => {
  const email = 'guessed@example.com'
  await signUp(server, connect(server), email)
  const signIn = (sender: Sender, password: string) =>
    statusOf('/auth/v1/token?grant_type=password', sender, { email, password })
  const ask = (sender: Sender) => statusOf('/auth/v1/otp', sender, { email })
  const verify = (sender: Sender, token: string) =>
    statusOf('/auth/v1/verify', sender, { email, token, type: 'email' })

  const guesses = await Promise.all(Array.from({ length: 12 }, (_, n) => signIn(STRANGER, `guess-${n}`)))
  expect(guesses.filter((status) => status === 429)).toHaveLength(2)
  expect(await signIn(STRANGER, 'secret-1')).toBe(429)
  expect(await signIn(PHONE, 'secret-1')).toBe(200)

  await ask(PHONE)
  const code = codeFor(server, email)
  const stolen = []
  for (let round = 0; round < 6; round++) stolen.push(await ask(STRANGER), await verify(STRANGER, code))
  expect(stolen).toEqual([...Array(5).fill([200, 403]).flat(), 429, 429])
  expect(await verify(PHONE, code)).toBe(200)
})

test('a stranger’s sign-up for the same address neither sets the password nor takes the owner’s code', async () => {
  const email = 'both@example.com'
  const signUpAs = (sender: Sender, password: string) =>
    statusOf('/auth/v1/signup', sender, { email, password })
  await signUpAs(PHONE, 'owner-1')
  const token = codeFor(server, email)
  await signUpAs(STRANGER, 'stranger-1')
  expect(await statusOf('/auth/v1/verify', PHONE, { email, token, type: 'signup' })).toBe(200)
  const client = connect(server)
  expect((await client.auth.signInWithPassword({ email, password: 'stranger-1' })).error).not.toBeNull()
  expect((await client.auth.signInWithPassword({ email, password: 'owner-1' })).error).toBeNull()
})

test('an aborted download closes its file', async () => {
  const file = join(webDir, 'large.bin')
  await writeFile(file, Buffer.alloc(30 << 20))
  await new Promise<void>((resolve) => {
    const asked = get(`${server.url}/large.bin`, (answer) => {
      answer.once('data', () => {
        asked.destroy()
        resolve()
      })
    })
    asked.on('error', () => {})
  })
  const isOpen = () =>
    readdirSync('/proc/self/fd').some((fd) => {
      try {
        return readlinkSync(`/proc/self/fd/${fd}`) === file
      } catch {
        return false
      }
    })
  await expect.poll(isOpen).toBe(false)
})

test('who is signed out sends little, and is told when it was too much', async () => {
  const client = connect(server)
  const id = await signUp(server, client, 'large@example.com')
  const row = { id: 'large', user_id: id, data: { text: 'x'.repeat(1 << 20) }, updated_at: new Date() }
  expect((await connect(server).from('rosters').upsert(row)).status).toBe(413)
  expect((await client.from('rosters').upsert(row)).error).toBeNull()
  const tooLarge = { ...row, data: { text: 'x'.repeat(21 << 20) } }
  expect((await client.from('rosters').upsert(tooLarge)).status).toBe(413)
})

test.each([{ messages: [null] }, { messages: [{ event: 'x' }] }])(
  'the broadcast %j is refused',
  async (body) => {
    const answer = await fetch(`${server.url}/realtime/v1/api/broadcast`, {
      method: 'POST',
      body: JSON.stringify(body),
    })
    expect(answer.status).toBe(400)
  },
)

test('a stranger has only so many links stored', async () => {
  const park = (sender: Sender, n: number) =>
    statusOf('/rest/v1/rpc/create_list_link', sender, { p_share: `QVR1${n}` })
  const asked = await Promise.all(Array.from({ length: 102 }, (_, n) => park(STRANGER, n)))
  expect(asked.filter((status) => status === 429)).toHaveLength(2)
  expect(await park(PHONE, 0)).toBe(200)
})

test.each<[string, (send: (topic: string, event: string, payload: object) => void) => void]>([
  ['a channel name of 0.9 MB', (send) => send('x'.repeat(900_000), 'phx_join', {})],
  [
    'a thousand channels',
    (send) => {
      for (let n = 0; n < 1000; n++) send(`room-${n}`, 'phx_join', {})
    },
  ],
  [
    'a presence of 0.9 MB',
    (send) => {
      send('room', 'phx_join', {})
      send('room', 'presence', { event: 'track', payload: { text: 'x'.repeat(900_000) } })
    },
  ],
  [
    'messages that it never reads',
    (send) => {
      send('room', 'phx_join', { config: { broadcast: { self: true } } })
      for (let n = 0; n < 60; n++) send('room', 'broadcast', { event: 'e', payload: 'x'.repeat(900_000) })
    },
  ],
])('the server holds no more for a socket than an app needs: %s', async (_, burden) => {
  const socket = new WebSocket(`${server.url}/realtime/v1/websocket`)
  const closed = new Promise((resolve) => socket.on('close', resolve).on('error', () => {}))
  await new Promise((resolve) => socket.on('open', resolve))
  socket.pause()
  burden((topic, event, payload) => socket.send(JSON.stringify(['1', '1', topic, event, payload])))
  setTimeout(() => socket.resume(), 1000)
  await closed
})

test('a presence key that every object knows disturbs nobody', async () => {
  const join = (key: string) => {
    const client = connect(server)
    const seen: string[] = []
    const channel = client.channel('room', { config: { presence: { key } } })
    channel.on('presence', { event: 'sync' }, () => seen.push(...Object.keys(channel.presenceState())))
    return new Promise<{ channel: typeof channel; seen: string[]; client: typeof client }>((resolve) =>
      channel.subscribe((status) => status === 'SUBSCRIBED' && resolve({ channel, seen, client })),
    )
  }
  const odd = await join('constructor')
  await odd.channel.track({ at: 1 })
  const ann = await join('ann')
  await ann.channel.track({ at: 2 })
  await expect.poll(() => ann.seen).toContain('ann')
  await expect.poll(() => odd.seen).toContain('ann')
  for (const { client } of [odd, ann]) await client.removeAllChannels()
})
