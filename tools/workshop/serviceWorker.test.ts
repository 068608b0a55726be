import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'

const code = readFileSync(join(import.meta.dirname, 'serviceWorker.js'), 'utf8')
const FILES = [
  { url: 'index.html', revision: '1' },
  { url: '_expo/entry.js', revision: null },
]

/**
 * A browser in which the service worker can be installed, with files from `fetch`. `install` returns whether it
 * succeeded.
 */
function browser() {
  const kept = new Map<string, Response>()
  const store = {
    match: async (key: string) => kept.get(key)?.clone(),
    put: async (key: string, answer: Response) => void kept.set(key, answer),
    delete: async (key: string) => kept.delete(key),
  }
  const install = (fetch: (key: string) => Promise<Response>) => {
    let done: Promise<unknown> = Promise.resolve()
    const self = {
      __WB_MANIFEST: FILES,
      addEventListener: (name: string, listen: (event: object) => void) =>
        name === 'install' && listen({ waitUntil: (work: Promise<unknown>) => (done = work) }),
    }
    new Function('self', 'caches', 'fetch', code)(self, { open: async () => store }, fetch)
    return done.then(
      () => true,
      () => false,
    )
  }
  return { kept, install }
}

const answer = (text: string, type: string) => new Response(text, { headers: { 'Content-Type': type } })
const signInPage = async () => answer('<h1>Free Wi-Fi</h1>', 'text/html')
const files = async (key: string) =>
  key.endsWith('.js')
    ? answer('start()', 'text/javascript')
    : answer('<link rel="manifest" href="/manifest.webmanifest" />', 'text/html; charset=utf-8')

test('the sign-in page of a Wi-Fi network is never cached in place of the app, and one that already was is replaced', async () => {
  const { kept, install } = browser()
  expect(await install(signInPage)).toBe(false)
  expect(kept.size).toBe(0)
  kept.set('/_expo/entry.js', await signInPage())
  expect(await install(files)).toBe(true)
  expect(await kept.get('/_expo/entry.js')!.text()).toBe('start()')
  expect(kept.size).toBe(FILES.length)
})

test('files that another version deletes during the installation are fetched again', async () => {
  const { kept, install } = browser()
  let isTidied = false
  const tidied = async (key: string) => {
    if (key.endsWith('.js') && !isTidied) {
      isTidied = true
      await vi.waitUntil(() => kept.size)
      kept.clear()
    }
    return files(key)
  }
  expect(await install(tidied)).toBe(true)
  expect(kept.size).toBe(FILES.length)
})
