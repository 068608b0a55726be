import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { startServer } from './server.ts'
import { connect, signUp } from './testing.ts'

let server: Awaited<ReturnType<typeof startServer>>
beforeEach(async () => {
  const started = await startServer()
  server = started
  onTestFinished(() => started.close())
})

const PNG = Buffer.from('89504e470d0a1a0a', 'hex')
const picture = (bytes: number, start = PNG) => ({
  name: '../../x.png',
  type: 'image/png',
  base64: Buffer.concat([start, Buffer.alloc(bytes - start.length)]).toString('base64'),
})
const REPORT = { category: 'bug', message: 'The points are off', platform: 'web', notify: true }

type Client = ReturnType<typeof connect>
const send = async (client: Client, more: object = {}) =>
  (await client.functions.invoke('report-bug', { body: { ...REPORT, images: [], ...more } })).data

test('a signed-out player can send three screenshots of 5 MB', async () => {
  const images = [1, 2, 3].map(() => picture(5_242_878))
  const answer = await send(connect(server), { images })
  expect(answer).toEqual({ code: expect.stringMatching(/^[0-9A-F]{8}$/), attachments: 3, notifiable: false })
  const page = await (await fetch(`${server.url}/reports`)).text()
  expect(page).toContain(answer.code)
  const [, address] = /src="(\/reports\/pictures\/[^"]+)"/.exec(page)!
  const shown = await fetch(server.url + address)
  expect(shown.headers.get('content-type')).toBe('image/png')
  expect((await shown.arrayBuffer()).byteLength).toBe(5_242_878)
})

test('a bug report can’t name another player as its sender, and attachments that aren’t pictures are dropped', async () => {
  const ann = connect(server)
  const id = await signUp(server, ann, 'ann@example.com')
  const other = await signUp(server, connect(server), 'bob@example.com')
  const images = [picture(20, Buffer.from('<script>')), picture(20), { base64: '%%%%' }, null]
  const answer = await send(ann, { images, user_id: other, userId: other, message: '<b>Zog</b>' })
  expect(answer).toMatchObject({ attachments: 1, notifiable: true })
  const { data } = await ann.from('bug_reports').select('user_id, message')
  expect(data).toEqual([{ user_id: id, message: '<b>Zog</b>' }])
  expect(await (await fetch(`${server.url}/reports`)).text()).not.toContain('<b>Zog')
  expect(await send(ann, { category: 'rm -rf' })).toEqual({ error: expect.any(String) })
})

test('a sender of too many reports is told to wait', async () => {
  const client = connect(server)
  const answers = await Promise.all(Array.from({ length: 40 }, () => send(client)))
  expect(answers.filter(({ code }) => code)).toHaveLength(10)
  expect(answers.at(-1)).toEqual({ error: 'Too many tries. Wait 15 minutes, then try again.' })
})

test('players can read their own reports, but change nothing except whether they have seen the answer', async () => {
  const ann = connect(server)
  const bob = connect(server)
  await signUp(server, ann, 'ann@example.com')
  await signUp(server, bob, 'bob@example.com')
  await send(ann)
  const own = async () => (await ann.from('bug_reports').select('id, status, resolved_at, seen_at')).data![0]!
  const { id } = await own()
  const answer = (fields: Record<string, string>) =>
    fetch(`${server.url}/reports`, { method: 'POST', body: new URLSearchParams({ id, ...fields }) })

  expect((await bob.from('bug_reports').select('id')).data).toEqual([])
  expect((await ann.from('bug_reports').update({ status: 'fixed' }).eq('id', id)).error).not.toBeNull()
  expect(
    (await ann.from('bug_reports').insert({ code: 'x', category: 'bug', message: 'x' })).error,
  ).not.toBeNull()

  await answer({ status: 'open', resolution: 'Which unit?' })
  await ann.from('bug_reports').update({ seen_at: new Date().toISOString() }).eq('id', id)
  expect(await own()).toMatchObject({ status: 'open', resolved_at: null, seen_at: expect.any(String) })
  await answer({ status: 'fixed', resolution: 'Thanks', version: '1.2' })
  expect(await own()).toMatchObject({ status: 'fixed', resolved_at: expect.any(String), seen_at: null })

  const foreign = { Origin: 'https://example.com' }
  const forged = await fetch(`${server.url}/reports`, {
    method: 'POST',
    headers: foreign,
    body: `id=${id}&status=open`,
  })
  expect([forged.status, (await own()).status]).toEqual([503, 'fixed'])
})

test('an installation is counted once, and cannot continue the session of another one', async () => {
  const client = connect(server)
  const ping = async (install: string, session: string | null = null) => {
    const args = {
      p_install_id: install.repeat(36),
      p_session_id: session,
      p_platform: 'x'.repeat(5000),
      p_app_version: null,
      p_runtime: null,
      p_timezone: null,
      p_locale: null,
      p_rosters: -3,
      p_battles: 2_000_000_000,
    }
    return (await client.rpc('telemetry_ping', args)).data
  }
  const session = await ping('a')
  expect(await ping('a', session)).toBe(session)
  expect(await ping('b', session)).not.toBe(session)
  const event = (name: string, props: object, install = 'a') =>
    client.rpc('telemetry_event', {
      p_install_id: install.repeat(36),
      p_name: name,
      p_platform: 'web',
      p_props: props,
    })
  expect((await event('sync_refused', { rows: 1 })).error).toBeNull()
  await event('too large', { text: 'x'.repeat(3000) })
  await event('unknown', {}, 'c')
  const rows = async (sql: string) => (await server.db.query(sql)).rows
  expect(await rows('select name, props from rights.install_events')).toEqual([
    { name: 'sync_refused', props: { rows: 1 } },
  ])
  expect(await rows('select length(platform) as length, rosters, battles from rights.installations')).toEqual(
    Array(2).fill({ length: 20, rosters: 0, battles: 100_000 }),
  )
  await server.db.query('update rights.installations set calls = 120')
  expect(await ping('a', session)).toBeNull()
  expect((await client.from('installations').select()).error).not.toBeNull()
  expect(await (await fetch(`${server.url}/reports`)).text()).toContain('within 30 days: 2')
})

test('the reports page shows why the server refused to store players’ lists, and in which app version', async () => {
  const client = connect(server)
  const ping = (install: string, runtime: string) =>
    client.rpc('telemetry_ping', {
      p_install_id: install.repeat(36),
      p_session_id: null,
      p_platform: 'web',
      p_app_version: '1.0',
      p_runtime: runtime,
      p_timezone: null,
      p_locale: null,
      p_rosters: 1,
      p_battles: 0,
    })
  const refused = (install: string, message: string) =>
    client.rpc('telemetry_event', {
      p_install_id: install.repeat(36),
      p_name: 'sync_refused',
      p_platform: 'web',
      p_props: { rows: 1, code: '42501', message },
    })
  for (const install of ['a', 'b']) {
    await ping(install, 'older')
    await refused(install, 'not <yours>')
    await refused(install, 'not <yours>')
  }
  await ping('a', 'newer')
  const page = await (await fetch(`${server.url}/reports`)).text()
  expect(page).toContain('<td>2 devices</td><td>42501 not &#60;yours&#62;</td><td>web 1.0 older</td>')
  expect(page).toContain('<td>web 1.0 newer</td><td>1 device</td>')
})
