import type { AppUpdates, UpdateState } from './appUpdates'
import { createSignal } from './signal'
import { untilDone } from './untilDone'
import { lineIsFree } from './waits'

/** Browsers keep apps only for pages from this computer or by https. */
export const canKeepApp = !__DEV__ && globalThis.isSecureContext === true && 'serviceWorker' in navigator

const changed = createSignal()
let registration: ServiceWorkerRegistration | undefined
/** Another page has switched to a newer version, and this one still runs its own. */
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
  // The first version isn't an update.
  const isKept = Boolean(registration?.active)
  const downloading = isKept && Boolean(registration?.installing)
  const pending = isOvertaken || (isKept && Boolean(registration?.waiting))
  state = { checking: isChecking, downloading, available: downloading, pending, checked: isChecked }
  changed.emit()
}

/** Ends once the browser has all of a first version. Where a file of it doesn't come, the browser gives that up. */
async function register(): Promise<void> {
  await lineIsFree()
  const workers = navigator.serviceWorker
  await workers.register('/service-worker.js')
  // Not what `register` answers: browsers under remote control may answer nothing.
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
  enabled: canKeepApp,
  runningId: null,
  embedded: false,
  runtime: null,
  createdAt: null,
  // One small file is asked for, and who returns to the page should hear of a new version.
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
  /** Whatever a check finds is fetched by the browser itself. */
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

/** Has the browser fetch the whole app, so that it opens without a network. */
export function keepAppHere(): void {
  if (!canKeepApp || registration) return
  const workers = navigator.serviceWorker
  let isControlled = workers.controller !== null
  workers.addEventListener('controllerchange', () => {
    isOvertaken ||= isControlled
    isControlled = true
    look()
  })
  void untilDone(register)
}
