import { scrypt } from 'node:crypto'
import { readdirSync, readlinkSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { Agent, get, type IncomingMessage, request } from 'node:http'
import { connect as openLine } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import WebSocket from 'ws'
import { usedCpuTime } from '../src/platform/testing/measureCpuTime.ts'
import { callerOf } from './hosts.ts'
import { startServer } from './server.ts'
import { connect, lastEmailedCode, signUp } from './testing.ts'

const ABROAD = '2001:db8:1:2:3::4'

let server: Awaited<ReturnType<typeof startServer>>
let webDir: string
beforeAll(async () => {
  webDir = await mkdtemp(join(tmpdir(), 'quorvel-'))
  const cities = (address: string) => (address === ABROAD ? { lat: 48.4, lng: 10, city: 'Ulm' } : undefined)
  server = await startServer({ webDir, hostNames: ['attic.example'], cities })
})
afterAll(async () => {
  await server.close()
  await rm(webDir, { recursive: true })
})

interface Sender {
  agent?: Agent
  headers?: Record<string, string>
  /** The network address from which the request comes. */
  localAddress?: string
}

function statusOf(
  path: string,
  sender: Sender = {},
  body?: object,
  method = body ? 'POST' : 'GET',
): Promise<number> {
  return new Promise((resolve, reject) => {
    const options = { ...sender, method }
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

let counted = 0
/**
 * A sender with an address that no other test uses, so that only its own requests count towards the server's limits.
 */
const newCaller = (): Sender => ({ localAddress: `127.0.1.${++counted}` })

/** Opens a connection for live messages, and tells whether the server accepted it. */
async function dial(sender: Sender): Promise<{ socket: WebSocket; opened: boolean }> {
  const socket = new WebSocket(`${server.url}/realtime/v1/websocket`, sender)
  const opened = await new Promise<boolean>((resolve) => {
    socket.on('open', () => resolve(true)).on('error', () => resolve(false))
  })
  return { socket, opened }
}

/** Joins a channel; resolves to the status that the server answers, "ok" or "error". */
const joinAs = (socket: WebSocket, topic: string, wishes: object[] = []) =>
  new Promise((resolve) => {
    socket.once('message', (data) => resolve(JSON.parse(String(data))[4].status))
    const payload = { config: { postgres_changes: wishes } }
    socket.send(JSON.stringify(['1', '1', `realtime:${topic}`, 'phx_join', payload]))
  })

test.each<[string, Record<string, string>, number]>([
  ['localhost', {}, 200],
  ['the machine’s address', { host: '192.168.1.7:4300' }, 200],
  ['a configured name', { host: 'attic.example' }, 200],
  ['a foreign name that resolves to this machine', { host: 'evil.example:4300' }, 503],
  ['a page on another port', { origin: 'http://localhost:8081' }, 200],
  ['a foreign page', { origin: 'https://evil.example' }, 503],
])(
  'a request with %s as its host or origin is refused only if that is foreign',
  async (_, headers, status) => {
    expect(await statusOf('/auth/v1/settings', { headers })).toBe(status)
    const { socket, opened } = await dial({ headers })
    expect(opened).toBe(status === 200)
    socket.terminate()
  },
)

test('the sign-in codes are shown only on the machine that runs the server', async () => {
  expect(await statusOf('/outbox')).toBe(200)
  expect(await statusOf('/outbox', { headers: { host: 'attic.example' } })).toBe(403)
  expect(await statusOf('/outbox', PHONE)).toBe(403)
})

test('the sign-in codes are not shown through a proxy on the machine, even if it calls itself localhost', async () => {
  expect(await statusOf('/outbox', { headers: { 'x-forwarded-for': '203.0.113.9' } })).toBe(403)
  const line = openLine(Number(new URL(server.url).port), '127.0.0.1')
  line.write('GET /outbox HTTP/1.0\r\nHost: localhost\r\nConnection: close\r\n\r\n')
  expect(String(Buffer.concat(await line.toArray()))).toContain(' 403 ')
})

test.each([
  ['a phone', '192.168.1.7', undefined, '192.168.1.7'],
  ['a phone that claims another address', '192.168.1.7', '203.0.113.9', '192.168.1.7'],
  ['behind a proxy', '127.0.0.1', '203.0.113.9', '203.0.113.9'],
  ['behind a proxy, with a forged address', '127.0.0.1', '198.51.100.1, 203.0.113.9', '203.0.113.9'],
  ['an IPv6 address, reduced to its first 56 bits', '127.0.0.1', '2001:db8:1:ab12:a:b:c:d', '2001:db8:1:ab'],
  ['an IPv6 address whose fourth group has one digit', '127.0.0.1', '2001:db8:1:2:a:b:c:d', '2001:db8:1'],
  ['an IPv6 address abbreviated with “::”', '127.0.0.1', '2001:db8:1::d', '2001:db8:1'],
])('requests are counted by the sender’s own address: %s', (_, remoteAddress, forwarded, caller) => {
  const socket = { remoteAddress, localAddress: '127.0.0.1' }
  expect(callerOf({ socket, headers: { 'x-forwarded-for': forwarded } } as unknown as IncomingMessage)).toBe(
    caller,
  )
})

test('a caller who guesses passwords or codes is stopped, while the owner can still sign in', async () => {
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
  const code = lastEmailedCode(server, email)
  const stolen = []
  for (let round = 0; round < 6; round++) stolen.push(await ask(STRANGER), await verify(STRANGER, code))
  expect(stolen).toEqual([...Array(5).fill([200, 403]).flat(), 429, 429])
  expect(await verify(PHONE, code)).toBe(200)
})

test('a stranger’s sign-up for the same address sets neither password nor photo key, and leaves the owner’s code valid', async () => {
  const email = 'both@example.com'
  const signUpAs = (sender: Sender, password: string) =>
    statusOf('/auth/v1/signup', sender, { email, password, data: { photo_sync_v1: password } })
  await signUpAs(PHONE, 'owner-1')
  const token = lastEmailedCode(server, email)
  await signUpAs(STRANGER, 'stranger-1')
  expect(await statusOf('/auth/v1/verify', PHONE, { email, token, type: 'signup' })).toBe(200)
  const client = connect(server)
  expect((await client.auth.signInWithPassword({ email, password: 'stranger-1' })).error).not.toBeNull()
  const { data } = await client.auth.signInWithPassword({ email, password: 'owner-1' })
  expect(data.user?.user_metadata).toEqual({ photo_sync_v1: 'owner-1' })
})

test('a sign-up that nobody confirms is deleted after some days', async () => {
  await server.db.exec(`insert into auth.users (email, confirmed_at, created_at) values
    ('never@example.com', null, now() - interval '8 days'), ('lately@example.com', null, now() - interval '1 day'),
    ('settled@example.com', now(), now() - interval '8 days')`)
  await statusOf('/auth/v1/otp', PHONE, { email: 'next@example.com', create_user: true })
  const { rows } = await server.db.query<{ email: string }>(
    `select email from auth.users where email ~ '^(never|lately|settled)' order by email`,
  )
  expect(rows.map(({ email }) => email)).toEqual(['lately@example.com', 'settled@example.com'])
})

test('a player’s code is still in the outbox after others have requested 300', async () => {
  const ask = (sender: Sender, email: string) =>
    statusOf('/auth/v1/otp', sender, { email, create_user: true })
  await ask(PHONE, 'patient@example.com')
  const callers = [newCaller(), newCaller(), newCaller()]
  const asked = Array.from({ length: 300 }, (_, n) => ask(callers[n % 3]!, `crowd-${n}@example.com`))
  expect(new Set(await Promise.all(asked))).toEqual(new Set([200]))
  expect(lastEmailedCode(server, 'patient@example.com')).toMatch(/^\d{8}$/)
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

test('after one file, a client gets the next on the same connection, even while the server is busy', async () => {
  await writeFile(join(webDir, 'small.js'), 'run()')
  await writeFile(join(webDir, 'empty.js'), '')
  const agent = new Agent({ keepAlive: true, maxSockets: 1 })
  // These calculations keep the threads busy that also read the files.
  const busy = Array.from({ length: 100 }, () => new Promise((resolve) => scrypt('x', 'y', 32, resolve)))
  for (let n = 0; n < 20; n++) expect(await statusOf(n % 2 ? '/small.js' : '/empty.js', { agent })).toBe(200)
  agent.destroy()
  await Promise.all(busy)
})

test('a request that accepts any type gets the app’s page at an address such as /join/ABCD, but 404 for a missing file', async () => {
  await writeFile(join(webDir, 'index.html'), '<html>')
  const anything = { headers: { accept: '*/*' } }
  for (const path of ['/', '/join/ABCD']) {
    expect(await statusOf(path, anything)).toBe(200)
    expect(await statusOf(path)).toBe(200)
  }
  for (const path of ['/missing.js', '/api/geo']) expect(await statusOf(path, anything)).toBe(404)
})

test('players are located by their own address, not by that of the proxy', async () => {
  const answer = await fetch(`${server.url}/api/geo`, { headers: { 'x-forwarded-for': ABROAD } })
  expect(await answer.json()).toEqual({ lat: 48.4, lng: 10, city: 'Ulm' })
})

test('phones that become unreachable while sending do not hold up others from the same address', async () => {
  const club = newCaller()
  const { port } = new URL(server.url)
  const lost = Array.from({ length: 20 }, () => openLine({ port: Number(port), host: '127.0.0.1', ...club }))
  for (const line of lost)
    line.write('POST /rest/v1/rpc/event_page HTTP/1.1\r\nHost: localhost\r\nContent-Length: 50\r\n\r\n{')
  await expect.poll(() => lost.every((line) => line.bytesWritten > 0)).toBe(true)
  expect(await statusOf('/rest/v1/events', club)).toBe(200)
  for (const line of lost) line.destroy()
})

test('signed-out senders can send only little, and are told if it was too much', async () => {
  const client = connect(server)
  const id = await signUp(server, client, 'large@example.com')
  const row = { id: 'large', user_id: id, data: { text: 'x'.repeat(1 << 20) }, updated_at: new Date() }
  expect((await connect(server).from('rosters').upsert(row)).status).toBe(413)
  expect((await client.from('rosters').upsert(row)).error).toBeNull()
  const tooLarge = { ...row, data: { text: 'x'.repeat(21 << 20) } }
  expect((await client.from('rosters').upsert(tooLarge)).status).toBe(413)
})

test.each([
  'event_players?select=events(event_players(events(name)))',
  'events?select=a:description,b:description',
])(
  'a query with related tables nested in each other, or with the same column twice, is refused, since its answer could become huge: %s',
  async (address) => {
    expect(await statusOf(`/rest/v1/${address}`)).toBe(400)
  },
)

test.each([
  { messages: [null] },
  { messages: [{ event: 'x' }] },
  { messages: Array(11).fill({ topic: 'room', event: 'x' }) },
])('the broadcast %j is refused', async (body) => {
  const answer = await fetch(`${server.url}/realtime/v1/api/broadcast`, {
    method: 'POST',
    body: JSON.stringify(body),
  })
  expect(answer.status).toBe(400)
})

test('a caller who tries the codes of other rooms is stopped, and nobody else is held up', async () => {
  const thief = newCaller()
  const tell = (sender: Sender, rooms: number[]) =>
    statusOf('/realtime/v1/api/broadcast', sender, {
      messages: rooms.map((room) => ({ topic: `room-${room}`, event: 'end', payload: {} })),
    })
  const tens = Array.from({ length: 101 }, (_, ten) => Array.from({ length: 10 }, (_, n) => ten * 10 + n))
  const answers = await Promise.all(tens.map((rooms) => tell(thief, rooms)))
  expect(answers.filter((status) => status === 429)).toHaveLength(1)
  const [stranger, phone] = await Promise.all([dial(thief), dial(PHONE)])
  expect(await joinAs(stranger.socket, 'room-2000')).toBe('error')
  expect(await joinAs(phone.socket, 'room-2000')).toBe('ok')
  for (const { socket } of [stranger, phone]) socket.terminate()
})

test('one request gets the reported results of at most 200 games, even if it hides more game keys in a nested list', async () => {
  await server.db.exec(`insert into public.game_claims (game_key, claim_a, created_at)
    select 'room:' || n, '{}', now() from generate_series(0, 200) n`)
  const keys = Array.from({ length: 6000 }, (_, n) => `room:${n}`)
  const { data } = await connect(server).rpc('game_claims_of', { in_keys: [keys] })
  expect(data).toHaveLength(200)
})

test('60 phones from one address can follow an event and play in it, even if all come back at once', async () => {
  const club = newCaller()
  const answers = new Set<unknown>()
  for (let round = 0; round < 3; round++) {
    const phones = await Promise.all(Array.from({ length: 60 }, () => dial(club)))
    const topics = ['event-1', 'event-admins-1', 'event-adjustments-1']
    await Promise.all(
      phones.map(async ({ socket }, n) => {
        const own = [`quorvel-game-${n >> 1}`, `room-${round}-${n >> 1}`, `photos-${n}`, `bug-reports:${n}`]
        for (const topic of [...topics, ...own]) answers.add(await joinAs(socket, topic))
      }),
    )
    const ping = { p_install_id: crypto.randomUUID(), p_session_id: null, p_platform: 'web' }
    const rest = { p_app_version: null, p_runtime: null, p_timezone: null, p_locale: null }
    for (const { socket } of phones) {
      const body = { ...ping, ...rest, p_rosters: 1, p_battles: 1 }
      answers.add(await statusOf('/rest/v1/rpc/telemetry_ping', club, body))
      socket.terminate()
    }
  }
  expect(answers).toEqual(new Set(['ok', 200]))
})

test('messages to a device on a slow connection aren’t lost, since the sender has to wait until the device has received them', async () => {
  const { socket } = await dial(newCaller())
  await joinAs(socket, 'photos')
  let pieces = 0
  socket.on('message', () => pieces++)
  socket.pause()
  const client = connect(server)
  const channel = client.channel('photos', { config: { broadcast: { ack: true } } })
  await new Promise((resolve) => channel.subscribe(resolve))
  setTimeout(() => socket.resume(), 1000)
  const payload = { piece: 'x'.repeat(900_000) }
  for (let sent = 0; sent < 20; sent++) await channel.send({ type: 'broadcast', event: 'photo', payload })
  await expect.poll(() => pieces, { timeout: 20_000 }).toBe(20)
  socket.terminate()
  await client.removeAllChannels()
})

test('an unreachable device soon stops holding up messages between the player’s other devices', async () => {
  const { socket } = await dial(newCaller())
  await joinAs(socket, 'more-photos')
  socket.pause()
  const client = connect(server)
  const channel = client.channel('more-photos', { config: { broadcast: { ack: true } } })
  await new Promise((resolve) => channel.subscribe(resolve))
  const payload = { piece: 'x'.repeat(200_000) }
  const answer = () =>
    Promise.race([channel.send({ type: 'broadcast', event: 'photo', payload }), pause(1000, 'waits')])
  await expect.poll(answer).toBe('waits')
  const clock = vi.spyOn(performance, 'now')
  onTestFinished(() => clock.mockRestore())
  let now = performance.now()
  // Sends a message 20 seconds later, when the server no longer waits for the paused device.
  const answerLater = () => {
    now += 20_000
    clock.mockReturnValue(now)
    return answer()
  }
  await expect.poll(answerLater).toBe('ok')
  socket.terminate()
  await client.removeAllChannels()
})

test('a network address can have only 200 sockets open at a time', async () => {
  const stranger = newCaller()
  const crowd = await Promise.all(Array.from({ length: 201 }, () => dial(stranger)))
  expect(crowd.filter(({ opened }) => !opened)).toHaveLength(1)
  const phone = await dial(PHONE)
  expect(phone.opened).toBe(true)
  for (const { socket } of [...crowd, phone]) socket.terminate()
  await expect
    .poll(async () => {
      const { socket, opened } = await dial(stranger)
      socket.terminate()
      return opened
    })
    .toBe(true)
})

test.each<[string, string, (n: number) => object, number]>([
  ['links', 'rpc/create_list_link', (n) => ({ p_share: `QVR1${n}` }), 300],
  ['lists', 'army_lists/x', (n) => ({ id: `list ${n}` }), 300],
  ['reported names', 'rpc/report_name', (n) => ({ p_name: `${n}`, p_context: 'x', p_context_id: 'x' }), 10],
  ['installations', 'rpc/telemetry_event', (n) => ({ p_install_id: `${n}`, p_props: {} }), 300],
])('a stranger can have only so many %s stored', async (_, path, body, most) => {
  const stranger = newCaller()
  const store = (sender: Sender, n: number) => statusOf(`/rest/v1/${path}`, sender, body(n))
  const asked = await Promise.all(Array.from({ length: most + 2 }, (_, n) => store(stranger, n)))
  expect(asked.filter((status) => status === 429)).toHaveLength(2)
  expect(await store(PHONE, 0)).not.toBe(429)
  expect(await statusOf(`/rest/v1/${path}`, PHONE, body(0), 'PUT')).toBe(405)
})

test('changes to a player’s own rows are reported to that player, and not to a stranger who subscribes to them', async () => {
  const [ann, eve] = [connect(server), connect(server)]
  const me = await signUp(server, ann, 'watched@example.com')
  await signUp(server, eve, 'watching@example.com')
  const follow = async (client: typeof ann) => {
    const heard: string[] = []
    const table = { event: '*', schema: 'public', table: 'event_players' } as const
    const channel = client
      .channel('changes')
      .on('postgres_changes', { ...table, filter: `user_id=eq.${me}` }, () => heard.push('player'))
      .on('postgres_changes', table, () => heard.push('anybody'))
    await new Promise((resolve) => channel.subscribe((status) => status === 'SUBSCRIBED' && resolve(status)))
    return heard
  }
  const [own, strange] = [await follow(ann), await follow(eve)]
  await server.db.query(
    `with e as (insert into public.events (code, name, kind, points_limit, rounds, pairing)
      values ('WATCHD', 'Cup', 'league', 2000, 3, 'open') returning id)
    insert into public.event_players (event_id, user_id, name) select id, $1, 'Ann' from e`,
    [me],
  )
  await expect.poll(() => [own, strange]).toEqual([['player', 'anybody'], ['anybody']])
  for (const client of [ann, eve]) await client.removeAllChannels()
})

test.each<
  [string, (send: (topic: string, event: string, payload: object, joinRef?: unknown) => void) => void]
>([
  ['a channel name of 0.9 MB', (send) => send('x'.repeat(900_000), 'phx_join', {})],
  ['a join reference of 0.9 MB', (send) => send('room', 'phx_join', {}, { text: 'x'.repeat(900_000) })],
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
])('the server stores no more for a socket than an app needs: %s', async (_, burden) => {
  const socket = new WebSocket(`${server.url}/realtime/v1/websocket`, newCaller())
  socket.on('error', () => {})
  await new Promise((resolve) => socket.on('open', resolve))
  // How many milliseconds the server gets to close the socket. Doubled for each try, since a busy server needs longer.
  let patience = 500
  const isCutOff = async () => {
    patience *= 2
    socket.pause()
    burden((topic, event, payload, joinRef = '1') =>
      socket.send(JSON.stringify([joinRef, '1', topic, event, payload])),
    )
    await new Promise((resolve) => setTimeout(resolve, patience))
    // A paused socket doesn't notice that the connection was closed.
    socket.resume()
    return new Promise((resolve) => {
      socket.once('close', () => resolve(true))
      setTimeout(() => resolve(socket.readyState === WebSocket.CLOSED), patience)
    })
  }
  await expect.poll(isCutOff, { timeout: 100_000 }).toBe(true)
})

test('a presence key that every object has as a property, such as “constructor”, doesn’t break other clients', async () => {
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

/** Sends the text over one connection without reading any answer. */
async function shout(text: string) {
  const line = openLine({ port: Number(new URL(server.url).port), host: '127.0.0.1', ...newCaller() })
  line.on('error', () => {}).pause()
  await new Promise((resolve) => line.write(text, resolve))
  return line
}

/** Joins a channel with these subscriptions, as many times as given. */
async function wish(changes: unknown[], times = 1) {
  const { socket } = await dial(newCaller())
  const config = { postgres_changes: changes }
  for (let n = 0; n < times; n++)
    socket.send(JSON.stringify(['1', '1', 'realtime:crowd', 'phx_join', { config }]))
  return new Promise((resolve) => {
    socket.once('message', () => resolve('joined')).once('close', () => resolve('closed'))
  })
}

const GAME = { source: 'personal', edition: '11e', faction_a: 'orks', score_a: 1, score_b: 0, result: 'a' }
const tellGames = (sender: Sender, games: object[]) =>
  statusOf('/rest/v1/rpc/submit_game_stats', sender, { in_rows: games })

/** Signs up an organiser with an event. `invite` returns why an invitation was refused, if it was. */
async function organizer(email: string, code: string) {
  const client = connect(server)
  const id = await signUp(server, client, email)
  const { rows } = await server.db.query<{ id: string }>(
    `insert into public.events (code, name, kind, points_limit, rounds, pairing, organizer_id)
      values ($2, 'Cup', 'league', 2000, 3, 'open', $1) returning id`,
    [id, code],
  )
  const event_id = rows[0]!.id
  const invite = async (user_id: string) =>
    (await client.from('event_invites').insert({ event_id, user_id, invited_by: id })).error?.hint
  return { event_id, invite }
}

test.each<[string, () => Promise<unknown>, unknown]>([
  [
    'a subscription whose filter isn’t text',
    () => wish([{ event: '*', table: 'events', filter: {} }]),
    'closed',
  ],
  ['thousands of subscriptions', () => wish(Array(5300).fill({})), 'closed'],
  ['a channel joined again and again', () => wish([], 2000), 'joined'],
  [
    'a filter with thousands of nested groups',
    () => statusOf(`/rest/v1/events?or=${'(and'.repeat(2000)}${')'.repeat(2000)}`, newCaller()),
    400,
  ],
  [
    'a request for the lists of all tournaments',
    () => statusOf('/rest/v1/tourney_events?select=tourney_placings(list_raw)', newCaller()),
    401,
  ],
  [
    'a request with 700 filters',
    () => statusOf(`/rest/v1/events?${'name=like.*a*&'.repeat(700)}`, newCaller()),
    400,
  ],
  [
    'a JSON value nested thousands deep',
    () => statusOf(`/rest/v1/army_lists?units=eq.${'['.repeat(6000)}${']'.repeat(6000)}`, newCaller()),
    400,
  ],
  [
    'a body nested thousands deep',
    async () => {
      const body = '['.repeat(60_000) + ']'.repeat(60_000)
      return (await fetch(`${server.url}/rest/v1/events?columns=name`, { method: 'POST', body })).status
    },
    400,
  ],
  [
    'thousands of requests whose answers are never read',
    async () =>
      (await shout('GET /rest/v1/events HTTP/1.1\r\nHost: localhost\r\n\r\n'.repeat(5000))).destroyed,
    false,
  ],
  [
    'a bug report with millions of {} as its images',
    () =>
      statusOf('/functions/v1/report-bug', newCaller(), { message: 'x', images: Array(5 << 20).fill({}) }),
    413,
  ],
  [
    'a list made of a million {}',
    async () => {
      const client = connect(server)
      const user_id = await signUp(server, client, 'empty@example.com')
      const row = { id: 'empty', user_id, data: Array(1 << 20).fill({}), updated_at: new Date() }
      return (await client.from('rosters').upsert(row)).status
    },
    413,
  ],
  [
    'numbers with hundreds of digits',
    () =>
      tellGames(newCaller(), [
        { ...GAME, played_on: '2026-01-01', game_key: 'digits', primary_rounds_a: Array(100).fill(1e308) },
      ]),
    400,
  ],
  [
    'an account that grows with each change',
    async () => {
      const client = connect(server)
      await signUp(server, client, 'growing@example.com')
      const grow = async (name: string) =>
        (await client.auth.updateUser({ data: { [name]: 'x'.repeat(3000) } })).error?.code
      return [await grow('one'), await grow('two')]
    },
    [undefined, 'validation_failed'],
  ],
  [
    'one update that writes a long text to each of 50 lists',
    async () => {
      const client = connect(server)
      const user_id = await signUp(server, client, 'copies@example.com')
      const row = { user_id, data: {}, updated_at: new Date() }
      await client.from('rosters').insert(Array.from({ length: 50 }, (_, n) => ({ ...row, id: `copy-${n}` })))
      const data = { text: 'x'.repeat(2 << 20) }
      const write = client.from('rosters').update({ data })
      return (await write.eq('user_id', user_id)).status
    },
    413,
  ],
  [
    'lists of 133 MB, read at once',
    async () => {
      const client = connect(server)
      const user_id = await signUp(server, client, 'epic@example.com')
      const row = { user_id, data: { text: 'x'.repeat(19 << 20) }, updated_at: new Date() }
      for (let n = 0; n < 7; n++) await client.from('rosters').insert({ ...row, id: `epic-${n}` })
      const read = client.from('rosters').select('id, all:data')
      const touch = client.from('rosters').update({ deleted: true }).eq('user_id', user_id).select()
      return [(await read).status, (await touch).status]
    },
    [413, 413],
  ],
  [
    'a shared collection with numbers of 130,000 digits',
    async () => {
      const client = connect(server)
      const user_id = await signUp(server, client, 'hoarder@example.com')
      const entries = Array(500).fill({ factionId: 'orks', unitId: 'boyz', models: '1e130000' })
      await client.from('collections').insert({ user_id, data: { entries }, updated_at: new Date() })
      await client.from('collection_shares').insert({ token: 'HQARDERHQA', user_id, scope: 'owned' })
      const address = `${server.url}/rest/v1/rpc/shared_collection`
      const answer = await fetch(address, { method: 'POST', body: '{"p_token":"HQARDERHQA"}' })
      return (await answer.text()).length < 1e6
    },
    true,
  ],
  [
    '7,500 invented games',
    async () => {
      const stranger = newCaller()
      const answers = []
      for (let call = 0; call < 5; call++) answers.push(await tellGames(stranger, Array(1500).fill({})))
      return answers
    },
    [200, 200, 429, 429, 429],
  ],
  [
    'a thousand new guests of an event that a stranger follows 20,000 times',
    async () => {
      const { event_id } = await organizer('followed@example.com', 'FWWWED')
      const wish = { event: '*', schema: 'public', table: 'event_players', filter: 'event_id=eq.1' }
      const stranger = newCaller()
      const lines = await Promise.all(Array.from({ length: 20 }, () => dial(stranger)))
      for (let n = 0; n < 64; n++)
        await Promise.all(lines.map(({ socket }) => joinAs(socket, `crowd-${n}`, Array(16).fill(wish))))
      const began = usedCpuTime()
      await server.db.query(
        `insert into public.event_players (event_id, name) select $1, 'Guest ' || n from generate_series(1, 1000) n`,
        [event_id],
      )
      for (const { socket } of lines) socket.terminate()
      return usedCpuTime() - began < 1000
    },
    true,
  ],
  [
    'the page of an event full of invented guests',
    async () => {
      const { event_id } = await organizer('stuffer@example.com', 'STUFFR')
      await server.db.query(
        `insert into public.event_players (event_id, name, crusade)
          select $1, 'Guest ' || n, jsonb_build_object('notes', repeat('x', 65000)) from generate_series(1, 500) n`,
        [event_id],
      )
      return statusOf('/rest/v1/rpc/event_page', newCaller(), { p_code: 'STUFFR' })
    },
    400,
  ],
  [
    'invitations to everybody',
    async () => {
      const { invite } = await organizer('herald@example.com', 'HERALD')
      const { rows } = await server.db.query<{ id: string }>(
        `insert into auth.users (email) select 'guest-' || n || '@example.com' from generate_series(1, 51) n returning id`,
      )
      const hints = []
      for (const { id } of rows) hints.push(await invite(id))
      return hints.filter(Boolean)
    },
    ['invite_rate'],
  ],
  [
    'another invitation to a player who has declined',
    async () => {
      const { event_id, invite } = await organizer('stubborn@example.com', 'STBBRN')
      const guest = connect(server)
      const id = await signUp(server, guest, 'tired@example.com')
      const first = await invite(id)
      await guest.from('event_invites').delete().match({ event_id, user_id: id })
      const second = await invite(id)
      // The account can be deleted, along with its invitations.
      return [first, second, (await guest.rpc('delete_account')).error]
    },
    [undefined, 'invite_declined', null],
  ],
])('after %s, the server still answers other players', async (_, burden, answer) => {
  expect(await burden()).toEqual(answer)
  await server.db.exec(`update public.events set name = name`)
  const began = usedCpuTime()
  expect(await statusOf('/rest/v1/events', PHONE)).toBe(200)
  expect(usedCpuTime() - began).toBeLessThan(2000)
})
