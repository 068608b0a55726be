import { vi } from 'vitest'

/** Hears what the other windows of its browser tell: once it runs again, where the browser has frozen it meanwhile. */
export class BrowserWindow extends EventTarget {
  isFrozen = false
  private missed: (() => void)[] = []
  private listeners: [type: string, listener: EventListener][] = []
  override addEventListener(type: string, listener: EventListener): void {
    this.listeners.push([type, listener])
    super.addEventListener(type, listener)
  }
  /** What runs in it hears no more: the app starts anew. */
  empty(): void {
    for (const [type, listener] of this.listeners.splice(0)) this.removeEventListener(type, listener)
    this.missed = []
    this.isFrozen = false
  }
  hear(tell: () => void): void {
    if (this.isFrozen) this.missed.push(tell)
    else tell()
  }
  thaw(): void {
    this.isFrozen = false
    for (const tell of this.missed.splice(0)) tell()
  }
}

/** What the windows of one browser tell each other goes through these channels. */
export type Browser = Set<BrowserWindow>

const MESSAGE_MS = 5

/**
 * Loads something in a new window of a browser. Windows share no module, and what one tells, the others hear a little
 * later. To be called before the time is false.
 */
export async function inWindowOf<T>(browser: Browser, load: () => Promise<T>): Promise<T> {
  vi.resetModules()
  vi.stubGlobal(
    'BroadcastChannel',
    class extends BrowserWindow {
      constructor() {
        super()
        browser.add(this)
      }
      postMessage(message: unknown) {
        const data = structuredClone(message)
        for (const other of browser)
          if (other !== this)
            setTimeout(
              () => other.hear(() => other.dispatchEvent(new MessageEvent('message', { data }))),
              MESSAGE_MS,
            )
      }
    },
  )
  const loaded = await load()
  vi.unstubAllGlobals()
  return loaded
}

export async function inTwoWindows<T>(load: () => Promise<T>): Promise<[T, T]> {
  const browser: Browser = new Set()
  return [await inWindowOf(browser, load), await inWindowOf(browser, load)]
}

/** The app in a window, which also hears whether it is the one in front. */
export type InWindow<App> = App & { turn(to: 'active' | 'background'): void }

/** The same for what opens the app. In each window it stands in front at first, and takes the place of the one before. */
export const appInTwoWindows = <Args extends unknown[], App extends object>(
  load: () => Promise<(...args: Args) => App | Promise<App>>,
) =>
  inTwoWindows(async () => {
    const listeners = new Set<(to: string) => void>()
    let activity = 'active'
    const onAppActivity = (listener: (to: string) => void) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    }
    vi.doMock('@/platform/appState', () => ({ onAppActivity, appActivity: () => activity }))
    const open = await load()
    return async (...args: Args): Promise<InWindow<App>> => {
      listeners.clear()
      activity = 'active'
      const turn = (to: string) => {
        activity = to
        for (const listener of listeners) listener(to)
      }
      return Object.assign(await open(...args), { turn })
    }
  })
