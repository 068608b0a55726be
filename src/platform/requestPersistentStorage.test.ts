/*
 * Runs the request against a stubbed `navigator`, once for each of two user agents.
 */
import { expect, test, vi } from 'vitest'
import { requestPersistentStorage } from './requestPersistentStorage'

test('browsers are asked to keep stored data, except Firefox, which would ask the player', () => {
  const persist = vi.fn(async () => true)
  const askIn = (userAgent: string) => {
    vi.stubGlobal('navigator', { userAgent, storage: { persist } })
    requestPersistentStorage()
  }
  askIn('Gecko/20100101 Firefox/145.0')
  expect(persist).not.toHaveBeenCalled()
  askIn('Version/18.5 Mobile/15E148 Safari/604.1')
  // Both calls share one mock, so a single call in total comes from the second browser.
  expect(persist).toHaveBeenCalledOnce()
})
