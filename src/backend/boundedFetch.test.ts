/*
 * Checks the wrapper around `fetch`: its time limits, the cleaning of request bodies, and how it
 * tells a real answer from a web page or a broken-off text. Each test passes its own fake server
 * as the base, so nothing reaches a network. The clock is fake too, which lets the limits be
 * tested to the millisecond. Failures are judged by `isNetworkFailure`, because callers rely on
 * that verdict.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { boundedFetch, timeoutError } from './boundedFetch'
import { isNetworkFailure } from './errors'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

/** A server that answers after so many milliseconds, or fails when it is aborted. */
const answerAfter = (ms: number) =>
  vi.fn<typeof fetch>(
    (_, init) =>
      new Promise((resolve, reject) => {
        // On a tie the limit wins: its timer is set before the base is called, so at exactly
        // 10,000 ms it fires ahead of this one.
        setTimeout(() => resolve(new Response('ok')), ms)
        const abort = () => reject(new Error('aborted'))
        // A signal that is already aborted fires no further event, so the listener alone would
        // miss it.
        if (init?.signal?.aborted) abort()
        init?.signal?.addEventListener('abort', abort)
      }),
  )

// The first address contains both paths. The account path is looked for first, so 10 s applies and
// not 25 s.
test.each([
  ['https://x/auth/v1/token?from=/rest/v1/', 9999, 'ok'],
  ['https://x/auth/v1/token?from=/rest/v1/', 10_000, timeoutError(10_000).message],
  ['https://x/rest/v1/rosters', 24_999, 'ok'],
  ['https://x/rest/v1/rosters', 25_000, timeoutError(25_000).message],
])('a request to %s with an answer after %i ms ends with: %s', async (address, ms, outcome) => {
  const base = answerAfter(ms)
  const given = boundedFetch(base)(address).then(
    (response) => response.text(),
    (error) => error.message,
  )
  // This goes past both limits. A limit timer left running after an answer would abort the signal
  // by then, and the check of `aborted` below would fail.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(await given).toBe(outcome)
  expect(base.mock.calls[0]![1]!.signal!.aborted).toBe(outcome !== 'ok')
  expect(vi.getTimerCount()).toBe(0)
})

test('server functions have no time limit, and get the caller’s options unchanged', () => {
  const base = answerAfter(1)
  const options = { method: 'POST' }
  void boundedFetch(base)('https://x/functions/v1/report', options)
  expect(base.mock.calls[0]![1]).toBe(options)
  // The one timer belongs to the fake server; a limit would add a second.
  expect(vi.getTimerCount()).toBe(1)
})

test.each([
  ['/rest/v1/rosters', 'Gaz'],
  ['/functions/v1/report-bug', 'Gaz'],
  // Passwords are sent exactly as typed.
  ['/auth/v1/token', 'G\0az'],
])('the text "Gaz" with a NUL in it, sent to %s, arrives as %j', async (path, arrived) => {
  // The answer is a valid empty object, because for table requests a cut-off text would fail on
  // reading.
  const base = vi.fn(async (_: unknown, _sent?: RequestInit) => new Response('{}'))
  await boundedFetch(base)(`https://x${path}`, { method: 'POST', body: JSON.stringify({ text: 'G\0az' }) })
  expect(JSON.parse(String(base.mock.calls[0]![1]!.body))).toEqual({ text: arrived })
})

test('a request is aborted if its caller gives up', async () => {
  const caller = new AbortController()
  caller.abort()
  // The fake server gets the wrapper's own signal, not the caller's, so this passes only if the
  // earlier abort is carried over.
  const request = boundedFetch(answerAfter(1))('https://x/rest/v1/', { signal: caller.signal })
  await expect(request).rejects.toThrow('aborted')
})

// The content type decides, not the status: a page with status 200 fails just like one with 511.
test.each([
  ['/auth/v1/token', 511],
  ['/rest/v1/rosters', 200],
  ['/functions/v1/delete-account', 200],
])('a request to %s that gets a Wi-Fi’s sign-in page (%i) counts as unanswered', async (path, status) => {
  const page = new Response('<h1>Free Wi-Fi</h1>', { status, headers: { 'Content-Type': 'text/html' } })
  const failure = await boundedFetch(async () => page)(`https://x${path}`).catch((error) => error)
  expect(isNetworkFailure(failure)).toBe(true)
})

test('if a gateway refuses a row, the answer keeps its HTTP status: without one, the app would stop sending the other rows', async () => {
  const page = new Response('<h1>Forbidden</h1>', { status: 403, headers: { 'Content-Type': 'text/html' } })
  const answer = await boundedFetch(async () => page)('https://x/rest/v1/rosters')
  expect(answer.status).toBe(403)
  // The page is replaced by JSON whose message still reads as a network failure, while the status
  // stays 403.
  expect(isNetworkFailure(await answer.json())).toBe(true)
})

// An empty text is an error only for GET, since a write may answer with nothing. Text that opens
// with a bracket must end with the matching one; "true" opens with none and passes.
test.each([
  ['GET', '', false],
  ['GET', '[{"id":"a"},{"id"', false],
  ['GET', '[]', true],
  ['PATCH', '[{"id":"a"', false],
  ['PATCH', '', true],
  ['POST', 'true', true],
  ['POST', '{"id":"a"', false, 201],
])(
  '%s answered %j: only an answer that was cut off counts as a network failure',
  async (method, text, isWhole, status = 200) => {
    const base = async () => new Response(text, { status })
    const answer = await boundedFetch(base)('https://x/rest/v1/rosters', { method })
    // The request itself succeeds; a cut-off shows only when the body is read.
    const failure = await answer.text().then(
      () => null,
      (error) => error,
    )
    expect(isNetworkFailure(failure)).toBe(!isWhole)
  },
)
