// The service worker of the built app, which lets it open without a network. `makeInstallable` (installable.mjs)
// inserts the list of the build's files.

/** The revision of each path; files that are named after their content have none. Pictures come last. */
const FILES = new Map(self.__WB_MANIFEST.map(({ url, revision }) => [`/${url}`, revision]))
const PAGE = '/index.html'
const STORE = 'quorvel-files'
/**
 * Cache key for the ids of pages that were open when this version took over, and may still need files of an earlier
 * version.
 */
const OLDER_PAGES = '/older-pages'
/** Parallel downloads. Only a few, so that whoever uses the app meanwhile doesn't have to wait. */
const LANES = 4

/** Addresses that the server answers itself, even if opened as a page. */
const SERVERS_OWN = /^\/(auth|rest|functions|realtime|api|outbox|reports|data|i18n)(\/|$)|\.json$/

const keyOf = (path) => {
  const revision = FILES.get(path)
  return revision ? `${path}?v=${revision}` : path
}
const pathWithQuery = ({ url }) => url.slice(location.origin.length)

/**
 * Whether an answer is the requested file. A Wi-Fi that wants its terms accepted, or a gateway, may answer any address
 * with a page of its own, which would replace the file for good once it is cached.
 */
async function isFile(key, answer) {
  if (!answer?.ok) return false
  if (!answer.headers.get('content-type')?.startsWith('text/html')) return true
  return key === keyOf(PAGE) && (await answer.clone().text()).includes('/manifest.webmanifest')
}

/** Fetches the files that aren't cached yet. If it is interrupted, the next attempt continues from there. */
async function fetchFiles() {
  const store = await caches.open(STORE)
  const keys = [...FILES.keys()].map(keyOf)
  const here = await Promise.all(keys.map(async (key) => isFile(key, await store.match(key))))
  const missing = keys.filter((_, at) => !here[at])
  const work = async () => {
    for (let key = missing.shift(); key; key = missing.shift()) {
      const answer = await fetch(key)
      if (!(await isFile(key, answer))) throw new Error(`${key}: ${answer.status}`)
      await store.put(key, answer)
    }
  }
  await Promise.all(Array.from({ length: LANES }, work))
}

const openPages = async () =>
  (await clients.matchAll({ type: 'window', includeUncontrolled: true })).map(({ id }) => id)

/** Downloads missing files in two rounds: during the first, an older version may still be deleting some. */
async function install() {
  const store = await caches.open(STORE)
  for (let round = 1; round <= 2; round++) {
    await store.delete(OLDER_PAGES)
    await fetchFiles()
  }
}

async function takeOver() {
  const store = await caches.open(STORE)
  await store.put(OLDER_PAGES, new Response(JSON.stringify(await openPages())))
  await clients.claim()
}

/**
 * Deletes the files of earlier versions once none of their pages is open, unless a newer version is installing or
 * waiting.
 */
async function tidyUp() {
  if (registration.installing || registration.waiting) return
  const store = await caches.open(STORE)
  const older = await store.match(OLDER_PAGES)
  if (!older) return
  const ids = new Set(await older.json())
  if ((await openPages()).some((id) => ids.has(id))) return
  const wanted = new Set([...FILES.keys()].map(keyOf))
  for (const request of await store.keys())
    if (!wanted.has(pathWithQuery(request))) await store.delete(request)
}

async function answer(request, key) {
  const kept = await caches.match(key).catch(() => undefined)
  return kept ?? fetch(request)
}

self.addEventListener('install', (event) => event.waitUntil(install()))
self.addEventListener('activate', (event) => event.waitUntil(takeOver()))
// A new version waits until no page is open, or until the player wants it.
self.addEventListener('message', ({ data }) => data === 'take over' && self.skipWaiting())

self.addEventListener('fetch', (event) => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (request.method !== 'GET' || origin !== location.origin) return
  if (FILES.has(pathname)) event.respondWith(answer(request, keyOf(pathname)))
  else if (request.mode === 'navigate') {
    if (SERVERS_OWN.test(pathname)) return
    event.respondWith(answer(request, keyOf(PAGE)))
    event.waitUntil(tidyUp())
  }
  // Serve files of an earlier version to pages that still run it.
  else if (/^\/(_expo|assets)\//.test(pathname)) event.respondWith(answer(request, pathname))
})
