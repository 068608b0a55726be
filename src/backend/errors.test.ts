/*
 * Covers how errors are sorted and worded, and how a session is renewed around a request. The
 * first tests feed in errors as phones, browsers and the backend libraries phrase them, since the
 * sorting depends on names and messages. The later ones use a fake client and a fixed clock, so
 * expiry and waiting are exact. Together they show which failures lead to a retry and which reach
 * the player.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { timeoutError } from './boundedFetch'
import { accountProblem, downloadProblem, isNetworkFailure, ShownError, TimedOut } from './errors'
import { ensureFreshSession, withSessionRetry } from './session'

/**
 * The message says nothing, so only the name can decide the result.
 */
const named = (name: string) => Object.assign(new Error('x'), { name })

// The line runs between no connection and a real answer or a local fault: a full disk or a status
// 500 must not pass for being offline. Plain strings are sorted too.
test.each([
  [null, false],
  ['Network request failed', true],
  [new TypeError('Failed to fetch'), true],
  // An answer that was cut off, in Firefox's words.
  [new TypeError('Content-Length header of network response exceeds response Body.'), true],
  [new TypeError('Error in input stream'), true],
  [new Error('fetch failed: Unable to resolve host "lists.example.org"'), true],
  // A download that was interrupted on a phone, and one for which the phone had no space.
  [new Error('unexpected end of stream on https://lists.example.org/...'), true],
  [new Error('Software caused connection abort'), true],
  [new Error('write failed: ENOSPC (No space left on device)'), false],
  [new Error('manifest fetch failed (500)'), false],
  [new Error('Request timeout'), true],
  [new TimedOut('download'), true],
  [named('AuthRetryableFetchError'), true],
  [named('FunctionsFetchError'), true],
  [named('AsyncRequireError'), true],
  [timeoutError(10_000), false],
  [new Error('Invalid login credentials'), false],
])('%s is a network failure: %s', (error, expected) => {
  expect(isNetworkFailure(error)).toBe(expected)
})

test('an error message written for the user is shown as it is, even if it mentions the network', () => {
  expect(downloadProblem(new ShownError('A network error of its own'), 'x')).toBe(
    'A network error of its own',
  )
  // The second argument is the fallback, used here because "broken" wasn't written for the user.
  expect(downloadProblem(new Error('broken'), 'The data could not be loaded.')).toBe(
    'The data could not be loaded.',
  )
  expect([accountProblem(null), accountProblem(new Error('Email not confirmed'))]).toEqual([
    undefined,
    'Email not confirmed',
  ])
  // The error that the database client returns if the app has stopped waiting for an answer.
  const givenUp = { code: '', message: `AbortError: ${timeoutError(25_000).message}` }
  // `isNetworkFailure` is false for the bare timeout error above, yet the player is still told
  // that the service couldn't be reached.
  expect(accountProblem(givenUp)).toMatch(/^Couldn’t reach Quorvel/)
  // The service's message is in English; the app shows its own text, in the player's language.
  const refused = { code: '23505', message: 'duplicate key value violates unique constraint' }
  expect(accountProblem(refused)).toBe('This username is taken.')
})

/**
 * In seconds, like `expires_at`; the clock takes milliseconds, hence the factor of 1000 below.
 */
const NOW = 1_800_000_000
beforeEach(() => {
  vi.useFakeTimers({ now: NOW * 1000 })
})
afterEach(() => {
  vi.useRealTimers()
})

function clientWith(
  expiresIn: number | undefined,
  refresh: () => Promise<unknown> = async () => ({ error: 'no' }),
) {
  const refreshSession = vi.fn(refresh)
  // With `undefined`, the session has no expiry time at all, instead of NaN from the sum.
  const session = { expires_at: expiresIn && NOW + expiresIn }
  const auth = { getSession: async () => ({ data: { session } }), refreshSession }
  return { auth } as unknown as Parameters<typeof ensureFreshSession>[0] & {
    auth: { refreshSession: typeof refreshSession }
  }
}

// The limit is inclusive: 60 s left means a refresh, 61 s doesn't. Without an expiry time the
// session is left alone.
test.each([
  [60, 1],
  [61, 0],
  [undefined, 0],
])('a session that expires in %s s is refreshed %i times', async (seconds, times) => {
  const client = clientWith(seconds)
  await ensureFreshSession(client)
  expect(client.auth.refreshSession).toHaveBeenCalledTimes(times)
})

// `undefined` selects the default refresh of `clientWith`, which resolves. One that rejects or
// never settles leaves it at a single request.
test.each<[string, object, (() => Promise<unknown>) | undefined, number]>([
  ['an expired token', { code: 'PGRST301' }, undefined, 2],
  ['a status 401', { status: 401 }, undefined, 2],
  ['a key that is taken', { code: '23505', message: 'duplicate key' }, undefined, 1],
  ['a refresh that fails', { message: 'JWT expired' }, () => Promise.reject(new Error('x')), 1],
  ['a refresh that never ends', { message: 'JWT expired' }, () => new Promise(() => {}), 1],
])(
  'after %s, the request is repeated only if the session was stale and could be refreshed',
  async (_, error, refresh, times) => {
    const request = vi.fn(async () => ({ data: null, error }))
    // The session has no expiry time, which by itself causes no refresh, so the error has to be
    // what triggers one.
    const result = withSessionRetry(clientWith(undefined, refresh), request)
    // Enough time for the wait on a refresh that never ends to run out; otherwise the next line
    // would hang.
    await vi.advanceTimersByTimeAsync(4000)
    // The request fails each time, and the caller gets that same error object, not one from the
    // failed refresh.
    expect((await result).error).toBe(error)
    expect(request).toHaveBeenCalledTimes(times)
  },
)
