import { expect, test, vi } from 'vitest'

vi.mock('@/platform/webService', () => ({ webService: 'https://lists.example.org' }))
const rpc = vi.fn()
vi.mock('@/backend/client', () => ({ backend: { rpc } }))
const { listLinks, qrPayloadFor, readListPointer, resolveShortLink } = await import('./listLinks')
type Backend = Parameters<typeof listLinks>[0]

const ID = 'ABCDEFGH23'
const short = { kind: 'short', id: ID }
const page = 'https://x.org/builder/#/pretty?'

test.each([
  [' QVR1 anything ', { kind: 'code', code: 'QVR1 anything' }],
  [`See https://Lists.example.org/l/${ID.toLowerCase()}.`, short],
  [`lists.example.org/l/${ID}X`, null],
  [`lists.example.org/l/ABCDEFGHI0 ${page}c=QVR1x`, null],
  [`notlists.example.org/l/${ID}`, null],
  [`${page}c=QVR1x&l=${ID}`, short],
  [`${page}a=1&c=QVR1%2Bx%3D`, { kind: 'code', code: 'QVR1+x=' }],
  [`${page}c=QVR1%`, null],
  [`${page}c=hello`, null],
  ['', null],
])('a pasted text leads to a list only if its first share code or link is valid: %j', (text, pointer) => {
  expect(readListPointer(text)).toEqual(pointer)
})

test.each([
  [{ data: 'QVR1x', error: null }, { code: 'QVR1x' }],
  [{ data: null, error: null }, { error: 'dead' }],
  [{ data: null, error: { code: 'PGRST202' } }, { error: 'dead' }],
  [{ data: null, error: { message: 'oops' } }, { error: 'offline' }],
])(
  'the backend’s answer %j gives the list’s code, or tells a dead link from a failed request',
  async (reply, result) => {
    rpc.mockResolvedValueOnce(reply)
    expect(await resolveShortLink(ID)).toEqual(result)
  },
)

test('an answer that fails or comes too late counts as being offline', async () => {
  rpc.mockRejectedValueOnce(new Error('down'))
  expect(await resolveShortLink(ID)).toEqual({ error: 'offline' })
  vi.useFakeTimers()
  rpc.mockReturnValueOnce(new Promise(() => {}))
  const answer = resolveShortLink(ID)
  await vi.advanceTimersByTimeAsync(5000)
  expect(await answer).toEqual({ error: 'offline' })
  vi.useRealTimers()
})

const linksOver = (answers: unknown[]) => {
  const calls: string[] = []
  const ask = (procedure: string) => {
    calls.push(procedure)
    return Promise.resolve(answers.shift())
  }
  return { calls, links: listLinks({ rpc: ask } as unknown as Backend) }
}
const yes = { data: null, error: null }

test('a short link is only created once for the same code', async () => {
  const { calls, links } = linksOver([yes, { data: ID, error: null }])
  expect([await links.create('QVR1a'), await links.create('QVR1a')]).toEqual([ID, ID])
  expect(calls).toEqual(['list_link', 'create_list_link'])
})

test('a backend without short links is only asked once, one that failed is asked again', async () => {
  const without = linksOver([{ error: { code: '42883' } }])
  expect([await without.links.create('QVR1a'), await without.links.create('QVR1a')]).toEqual([null, null])
  expect(without.calls).toHaveLength(1)
  const failing = linksOver([{ error: { message: 'busy' } }, yes, { data: ID, error: null }])
  expect([await failing.links.create('QVR1a'), await failing.links.create('QVR1a')]).toEqual([null, ID])
})

test.each([ID.toLowerCase(), `${ID}A`, 'ABCDEFGHIO', 7])(
  '%j isn’t accepted as the id of a short link',
  async (data) => {
    expect(await linksOver([yes, { data, error: null }]).links.create('QVR1a')).toBeNull()
  },
)

test('a QR code does not wait for a slow backend, and has the short link the next time', async () => {
  vi.useFakeTimers()
  rpc.mockImplementation(
    (procedure: string) =>
      new Promise((resolve) =>
        setTimeout(resolve, 2000, { data: procedure === 'create_list_link' ? ID : null, error: null }),
      ),
  )
  const first = qrPayloadFor('QVR1slow')
  await vi.advanceTimersByTimeAsync(1500)
  expect(await first).toEqual({ value: 'QVR1slow', short: false })
  await vi.advanceTimersByTimeAsync(3000)
  expect(await qrPayloadFor('QVR1slow')).toEqual({
    value: `https://lists.example.org/l/${ID}`,
    short: true,
  })
  vi.useRealTimers()
})
