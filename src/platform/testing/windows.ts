import { vi } from 'vitest'

/** Receives the messages of the other windows of its browser. A frozen window receives them once it is thawed. */
export class BrowserWindow extends EventTarget {
  isFrozen = false
  private missed: (() => void)[] = []
  private listeners: [type: string, listener: EventListener][] = []
  override addEventListener(type: string, listener: EventListener): void {
    this.listeners.push([type, listener])
    super.addEventListener(type, listener)
  }
  /** Removes all listeners in the window, since the app restarts. */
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

/** The windows of one browser, which receive each other's messages. */
export type BrowserWindows = Set<BrowserWindow>

const MESSAGE_MS = 5

/**
 * Loads something in a new window of a browser. Windows share no modules, and receive each other's messages a little
 * later. Call this before faking the timers.
 */
export async function loadInNewWindow<T>(browser: BrowserWindows, load: () => Promise<T>): Promise<T> {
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
  const browser: BrowserWindows = new Set()
  return [await loadInNewWindow(browser, load), await loadInNewWindow(browser, load)]
}

/** The app in a window, where `turn` brings it to the foreground or background. */
export type AppInWindow<App> = App & { turn(to: 'active' | 'background'): void }

/**
 * Like `inTwoWindows`, for a function that opens the app. The app starts in the foreground, and replaces the one opened
 * before in that window.
 */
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
    return async (...args: Args): Promise<AppInWindow<App>> => {
      listeners.clear()
      activity = 'active'
      const turn = (to: string) => {
        activity = to
        for (const listener of listeners) listener(to)
      }
      return Object.assign(await open(...args), { turn })
    }
  })
