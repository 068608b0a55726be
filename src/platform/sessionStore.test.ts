/*
 * Tests the phone's session store with an in-memory key store that can be made to fail.
 * `startWith` imitates a restart: modules are loaded afresh and the storage gets the given text,
 * while `keys.kept` carries the key over.
 */
import { beforeEach, expect, test, vi } from 'vitest'

const keys = vi.hoisted(() => ({ kept: new Map<string, string>(), fail: false }))
vi.mock('expo-secure-store', () => ({
  getItemAsync: async (name: string) => {
    if (keys.fail) throw new Error('the key store is locked')
    return keys.kept.get(name) ?? null
  },
  setItemAsync: async (name: string, value: string) => void keys.kept.set(name, value),
}))
vi.mock('@/platform/webCrypto', () => ({}))

/** The phone's session store after a restart of the app, with this text in its storage. */
async function startWith(stored = '') {
  // Drops the key that `sessionStore` remembers in its module, so the next read asks the key store
  // again.
  vi.resetModules()
  const native = './sessionStore.ts'
  const { sessionStore }: typeof import('./sessionStore') = await import(/* @vite-ignore */ native)
  const { storage } = await import('@/platform/storage')
  await storage.set('session', stored)
  return { sessionStore, storage }
}

beforeEach(() => {
  keys.fail = false
})

test('the session is encrypted, and can only be read with this device’s key', async () => {
  const { sessionStore, storage } = await startWith()
  await sessionStore.setItem('session', '{"user":"Größe"}')
  const sealed = (await storage.get('session'))!
  expect(sealed).toMatch(/^[0-9a-f]+$/)
  expect(await (await startWith(sealed)).sessionStore.getItem('session')).toBe('{"user":"Größe"}')
  // With the key gone, `readKey` makes a new one, which can't decrypt the old text.
  keys.kept.clear()
  expect(await (await startWith(sealed)).sessionStore.getItem('session')).toBeNull()
})

test('if the key store can’t be read, reading the session fails instead of reporting that there is none', async () => {
  // The text must not be empty: `getItem` would return null before it asks for the key.
  const { sessionStore } = await startWith('00')
  keys.fail = true
  await expect(sessionStore.getItem('session')).rejects.toThrow('locked')
})
