import { requestUrl } from './boundedFetch'

/**
 * A fetch that repeats a request with another token if the service refuses the first one. The library goes by the
 * device's clock: if that is behind, it takes an expired token for a valid one.
 */
export function renewingFetch(
  send: typeof fetch,
  renew: (refused: string) => Promise<string | undefined>,
): typeof fetch {
  return async (input, init) => {
    const answer = await send(input, init)
    const headers = new Headers(init?.headers)
    const refused = headers.get('Authorization')
    if (answer.status !== 401 || !refused || requestUrl(input).includes('/auth/v1/')) return answer
    const token = await renew(refused).catch(() => undefined)
    if (!token) return answer
    headers.set('Authorization', `Bearer ${token}`)
    return send(input, { ...init, headers })
  }
}
