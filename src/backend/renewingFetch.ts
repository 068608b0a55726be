import { requestUrl } from './boundedFetch'

/**
 * A fetch that sends a request once more, with another token, where the service refuses the first one. The library goes by
 * the device's clock: where that is behind, it takes a token that has run out for a good one.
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
