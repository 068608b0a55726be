/*
 * Starts one server for the file and checks, with client calls and a plain request for the page,
 * how reported names are merged, limited and shown.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startServer } from './server.ts'
import { connect, signUp } from './testing.ts'

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  server = await startServer()
})
afterAll(() => server.close())

test('a name that a player reports twice counts once, and is listed on the reports page', async () => {
  const ann = connect(server)
  await signUp(server, ann, 'ann@example.com')
  const report = async (client: typeof ann, reportedName: string) => {
    const body = { reportedName, context: 'battle', contextId: 'b', reason: '<script>', platform: 'mobile' }
    return (await client.functions.invoke('report-name', { body })).data
  }
  const { code, duplicate } = await report(ann, 'Zog')
  expect([code, duplicate]).toEqual([expect.stringMatching(/^[0-9A-F]{8}$/), false])
  // Spaces around the name and letter case don't make it a new name, so the first code comes back.
  expect(await report(ann, ' zog ')).toEqual({ code, duplicate: true })
  expect(await report(connect(server), 'Zog')).toMatchObject({ duplicate: false })
  expect(await report(ann, 'x'.repeat(201))).toBeNull()
  const page = await (await fetch(`${server.url}/reports`)).text()
  // Ann's two reports make one row and the signed-out caller's makes another, hence two.
  expect(page.match(/<b>Zog<\/b>/g)).toHaveLength(2)
  expect(page).toContain(code)
  expect(page).not.toContain('<script>')
})
