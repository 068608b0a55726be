import type { AppUpdates, UpdateState } from './appUpdates'
import { whenNetworkIdle } from './networkIdle'
import { retryUntilDone } from './retryUntilDone'
import { createSignal } from './signal'

/** Browsers allow service workers only for pages from this computer or over https. */
export const canCacheApp = !__DEV__ && globalThis.isSecureContext === true && 'serviceWorker' in navigator

const changed = createSignal()
let registration: ServiceWorkerRegistration | undefined
/** Another tab has switched to a newer version, while this one still runs the old one. */
let isOvertaken = false
let isChecking = false
let isChecked = false
let state: UpdateState = {
  checking: false,
  downloading: false,
  available: false,
  pending: false,
  checked: false,
}

function look(): void {
  // Without an active worker, the first version is being stored, which isn't an update.
  const isKept = Boolean(registration?.active)
  const downloading = isKept && Boolean(registration?.installing)
  const pending = isOvertaken || (isKept && Boolean(registration?.waiting))
  state = { checking: isChecking, downloading, available: downloading, pending, checked: isChecked }
  changed.emit()
}

/** Registers the service worker, and waits until it has stored the app. Rejects if a file couldn't be loaded. */
async function register(): Promise<void> {
  await whenNetworkIdle()
  const workers = navigator.serviceWorker
  await workers.register('/service-worker.js')
  // Don't use what `register` returns: automated browsers may return nothing.
  registration = await workers.getRegistration()
  registration?.addEventListener('updatefound', () => {
    registration?.installing?.addEventListener('statechange', look)
    look()
  })
  const worker = registration?.installing ?? registration?.waiting
  worker?.addEventListener('statechange', look)
  look()
  if (registration?.active) return
  await new Promise<void>((resolve, reject) => {
    const settle = () => {
      if (worker?.state === 'activated') resolve()
      else if (!worker || worker.state === 'redundant')
        reject(new Error('not all files of the app have come'))
    }
    worker?.addEventListener('statechange', settle)
    settle()
  })
}

const TAKEN_OVER_MS = 5000

export const appUpdates: AppUpdates = {
  enabled: canCacheApp,
  runningId: null,
  embedded: false,
  runtime: null,
  createdAt: null,
  // No pause between checks: each loads only one small file, and players who return to the page should hear of a new
  // version.
  checkEveryMs: 0,
  state: () => state,
  on: changed.on,
  async check() {
    if (!registration) return false
    isChecking = true
    look()
    try {
      await registration.update()
      isChecked = true
    } finally {
      isChecking = false
      look()
    }
    return state.downloading
  },
  /** Does nothing: the browser itself downloads whatever a check finds. */
  async fetch() {},
  async reload() {
    const next = registration?.waiting
    if (next) {
      const workers = navigator.serviceWorker
      const taken = new Promise((resolve) =>
        workers.addEventListener('controllerchange', resolve, { once: true }),
      )
      next.postMessage('take over')
      await Promise.race([taken, new Promise((resolve) => setTimeout(resolve, TAKEN_OVER_MS))])
    }
    window.location.reload()
  },
}

/** Makes the browser store the whole app, so that it opens without a network. */
export function cacheAppForOffline(): void {
  if (!canCacheApp || registration) return
  const workers = navigator.serviceWorker
  let isControlled = workers.controller !== null
  workers.addEventListener('controllerchange', () => {
    isOvertaken ||= isControlled
    isControlled = true
    look()
  })
  void retryUntilDone(register)
}
