import { toStorableJson } from './toStorableJson'

export interface RequestLimits {
  auth: number
  data: number
}

export const AUTH_REQUEST_LIMIT_MS = 10_000
export const DATA_REQUEST_LIMIT_MS = 25_000
export const DEFAULT_LIMITS: RequestLimits = { auth: AUTH_REQUEST_LIMIT_MS, data: DATA_REQUEST_LIMIT_MS }

export function requestUrl(input: RequestInfo | URL): string {
  if (typeof input === 'string') return input
  if (input instanceof URL) return input.href
  return input.url ?? String(input)
}

export function requestLimitFor(url: string, limits = DEFAULT_LIMITS): number | null {
  if (url.includes('/auth/v1/')) return limits.auth
  if (url.includes('/rest/v1/')) return limits.data
  return null
}

export function timeoutError(ms: number): Error {
  const error = new Error(`The request was given up on after ${Math.round(ms / 1000)} s without an answer.`)
  error.name = 'AbortError'
  return error
}

/**
 * Treats an HTML page as no answer. The service never sends one: it comes from a Wi-Fi's sign-in page or from a
 * gateway. Treated as an answer, it would sign the player out, or count as success.
 */
function fromService(response: Response, url: string): Response {
  const { headers, status } = response
  if (!headers.get('content-type')?.startsWith('text/html')) return response
  const message = 'Failed to fetch: a page came instead'
  // A gateway may refuse a row for its size or its content. Return its status: without one, the app would take this for
  // a lost connection, and stop sending the other rows.
  if (url.includes('/rest/v1/') && status >= 400 && status < 500)
    return new Response(JSON.stringify({ message }), { status })
  throw new TypeError(message)
}

const CLOSING_BRACKETS: Readonly<Record<string, string>> = { '[': ']', '{': '}' }

/**
 * Makes reading an answer fail if it was cut off. Phones pass on the part that has arrived, and an empty one would look
 * like an empty account.
 */
function onlyWhole(response: Response, method = 'GET'): Response {
  if (!response.ok || response.status === 204) return response
  const read = response.text
  response.text = async () => {
    const text = await read.call(response)
    const last = CLOSING_BRACKETS[text.charAt(0)]
    if (text ? last && !text.endsWith(last) : method === 'GET')
      throw new TypeError('Failed to fetch: the answer broke off')
    return text
  }
  return response
}

/**
 * Removes characters that the service can't store, such as NULs. Account requests are left alone: a password is sent as
 * it was typed.
 */
const withStorable = (url: string, init?: RequestInit): RequestInit | undefined =>
  typeof init?.body === 'string' && /\/(rest|functions)\/v1\//.test(url)
    ? { ...init, body: toStorableJson(init.body) }
    : init

/** A fetch that gives up on account and table requests if no answer comes in time; reading an answer has no limit. */
export function boundedFetch(base?: typeof fetch, limits = DEFAULT_LIMITS): typeof fetch {
  return (input, given) => {
    const url = requestUrl(input)
    const init = withStorable(url, given)
    const send: typeof fetch = async (...request) => {
      const answer = fromService(await (base ?? globalThis.fetch)(...request), url)
      return url.includes('/rest/v1/') ? onlyWhole(answer, init?.method) : answer
    }
    const limit = requestLimitFor(url, limits)
    if (limit === null) return send(input, init)

    const own = new AbortController()
    const theirs = init?.signal
    const abort = () => own.abort()
    if (theirs?.aborted) abort()
    else theirs?.addEventListener('abort', abort, { once: true })

    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        own.abort()
        reject(timeoutError(limit))
      }, limit)
      send(input, { ...init, signal: own.signal })
        .then(resolve, reject)
        .finally(() => clearTimeout(timer))
    })
  }
}
