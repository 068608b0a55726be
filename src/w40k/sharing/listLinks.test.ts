import { expect, test, vi } from 'vitest'

vi.mock('@/platform/webService', () => ({ webService: 'https://lists.example.org' }))
const rpc = vi.fn()
vi.mock('@/backend/client', () => ({ backend: { rpc } }))
const { readListPointer, resolveShortLink } = await import('./listLinks')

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
])('what %j points to', (text, pointer) => {
  expect(readListPointer(text)).toEqual(pointer)
})

test.each([
  [{ data: 'QVR1x', error: null }, { code: 'QVR1x' }],
  [{ data: null, error: null }, { error: 'dead' }],
  [{ data: null, error: { code: 'PGRST202' } }, { error: 'dead' }],
  [{ data: null, error: { message: 'oops' } }, { error: 'offline' }],
])('the backend answers %j', async (reply, result) => {
  rpc.mockResolvedValueOnce(reply)
  expect(await resolveShortLink(ID)).toEqual(result)
})

test('no answer, or none in time, is no connection', async () => {
  rpc.mockRejectedValueOnce(new Error('down'))
  expect(await resolveShortLink(ID)).toEqual({ error: 'offline' })
  vi.useFakeTimers()
  rpc.mockReturnValueOnce(new Promise(() => {}))
  const answer = resolveShortLink(ID)
  await vi.advanceTimersByTimeAsync(5000)
  expect(await answer).toEqual({ error: 'offline' })
  vi.useRealTimers()
})
