/*
 * Simulates a service that accepts a single token and echoes the body, to show which refused
 * requests are sent again and that the body is sent along.
 */
import { expect, test, vi } from 'vitest'
import { renewingFetch } from './renewingFetch'

test('a request whose token is refused is repeated with a new one', async () => {
  const send = vi.fn<typeof fetch>(async (_, init) => {
    const isGood = new Headers(init?.headers).get('Authorization') === 'Bearer new'
    return new Response(`${init?.body}`, { status: isGood ? 200 : 401 })
  })
  const ask = (path: string, next?: string) =>
    renewingFetch(send, async () => next)(`https://x${path}`, {
      body: 'score',
      headers: { Authorization: 'Bearer old' },
      method: 'POST',
    })
  const answer = await ask('/rest/v1/rpc/report', 'new')
  expect([answer.status, await answer.text()]).toEqual([200, 'score'])
  expect((await ask('/rest/v1/rpc/report')).status).toBe(401)
  expect((await ask('/auth/v1/user', 'new')).status).toBe(401)
  // Two sends for the repeated request, one for the request that got no new token, and one for the
  // auth path, which is never repeated.
  expect(send).toHaveBeenCalledTimes(4)
})
