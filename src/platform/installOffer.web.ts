import { canCacheApp } from './appUpdates.web'
import { isApple } from './browser/isApple'
import type { InstallOffer } from './installOffer'
import { createSignal } from './signal'

interface InstallEvent extends Event {
  prompt(): Promise<{ outcome: string }>
}

const storeUrl = process.env.EXPO_PUBLIC_STORE_URL ?? ''
const changed = createSignal()
const unavailable = async () => 'unavailable'
let asked: InstallEvent | undefined
let offer: InstallOffer | undefined

const isInstalled = () =>
  window.matchMedia('(display-mode: standalone)').matches ||
  (navigator as { standalone?: boolean }).standalone === true

const isAndroid = () => /android/i.test(navigator.userAgent)

function current(): InstallOffer {
  // Don't offer the installation if the browser can't store the app: it would work only online, and the offer promises
  // more.
  if (!canCacheApp || isInstalled()) return { kind: 'none', prompt: unavailable }
  if (storeUrl && (/apple\./.test(storeUrl) ? isApple() : isAndroid()))
    return { kind: 'store', url: storeUrl, prompt: unavailable }
  const event = asked
  if (event)
    return {
      kind: 'prompt',
      async prompt() {
        const { outcome } = await event.prompt()
        // An event can prompt only once, so drop it, unless the browser has already sent a new one.
        if (asked === event) renew(undefined)
        return outcome
      },
    }
  const kind = isApple() ? 'ios' : isAndroid() ? 'android' : 'none'
  return { kind, prompt: unavailable }
}

function renew(event: InstallEvent | undefined): void {
  asked = event
  offer = undefined
  changed.emit()
}

export function watchInstallOffer(): void {
  window.addEventListener('beforeinstallprompt', (event) => {
    event.preventDefault()
    renew(event as InstallEvent)
  })
  window.addEventListener('appinstalled', () => renew(undefined))
}

export const installOffer = {
  get(): InstallOffer {
    offer ??= current()
    return offer
  },
  on: changed.on,
}

export const browserDeletesUnusedData = (): boolean => isApple() && !isInstalled()
