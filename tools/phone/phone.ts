import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { createContext, runInContext, Script } from 'node:vm'
import { createClock } from './clock'
import type { NativeView } from './layout'
import { expoGlobal, systemModules } from './modules'
import { createNetwork } from './network'
import type { Disk } from './storage'
import { createScreen } from './views'

/** Removes what Node has and the phone's engine doesn't. */
const UNKNOWN_THERE = `for (const [owner, names] of [
  [globalThis, ['Iterator', 'WebAssembly', 'SharedArrayBuffer', 'Atomics']],
  [Intl, ['PluralRules', 'RelativeTimeFormat', 'ListFormat', 'Segmenter', 'DisplayNames', 'Locale']],
  [Object, ['groupBy']], [Map, ['groupBy']], [Array, ['fromAsync']], [Promise, ['try', 'withResolvers']],
  [Object.getPrototypeOf(Object.getPrototypeOf([].values())),
    ['map', 'filter', 'take', 'drop', 'flatMap', 'reduce', 'toArray', 'forEach', 'some', 'every', 'find']],
]) for (const name of names) delete owner[name]`

let script: Script | undefined

/** The phone's app, as built by `npm run android:bundle -- --script`. */
function appScript(): Script {
  if (!script) {
    const folder = join(import.meta.dirname, '../../dist/phone/_expo/static/js/android')
    const file = readdirSync(folder).find((name) => name.endsWith('.js'))!
    script = new Script(readFileSync(join(folder, file), 'utf8'), { filename: 'app.js' })
  }
  return script
}

const moment = (ms: number) => new Promise((wake) => setTimeout(wake, ms))

/**
 * Runs the phone's app, not the browser's, with stand-ins for what Android gives to it. Without a `server`, there is no
 * network.
 */
export function startPhone(disk: Disk, server?: string) {
  /** Warnings and errors of the app, and views that a real phone wouldn't accept. */
  const complaints: string[] = []
  const complain = (fault: unknown) => void complaints.push(String((fault as Error)?.stack ?? fault))
  const clock = createClock(complain)
  const screen = createScreen((run) => void clock.after(0, run), complain)
  /** The app's modules that Android calls, such as `AppRegistry`. */
  const parts: Record<string, () => unknown> = {}
  const tell = (event: string, payload?: object) =>
    (parts.RCTDeviceEventEmitter!() as { emit(event: string, payload?: object): void }).emit(event, payload)
  const network = createNetwork(server, tell)
  const system = systemModules(screen, clock, network)

  const realm = createContext({
    RN$Bridgeless: true,
    RN$registerCallableModule: (name: string, part: () => unknown) => {
      parts[name] = part
    },
    RN$handleException(error: unknown) {
      complain(error)
      return true
    },
    RN$LegacyInterop_UIManager_getConstants: () => ({}),
    RN$LegacyInterop_UIManager_getConstantsForViewManager: () => ({}),
    __turboModuleProxy: (name: string) => system[name] ?? null,
    nativeModuleProxy: {},
    nativeFabricUIManager: screen.manager,
    nativePerformanceNow: () => performance.now(),
    nativeLoggingHook: (text: string, level: number) => level > 1 && complain(text),
    HermesInternal: { hasPromise: () => true },
    expo: expoGlobal(disk, network),
    setTimeout: (run: (...all: unknown[]) => void, ms = 0, ...all: unknown[]) =>
      clock.after(ms, () => run(...all)),
    setInterval: (run: () => void, ms: number) => clock.every(ms, run),
    requestAnimationFrame: (run: (now: number) => void) => clock.after(16, () => run(performance.now())),
    clearTimeout: clock.stop,
    clearInterval: clock.stop,
    cancelAnimationFrame: clock.stop,
    TextEncoder,
    atob,
    btoa,
  })
  runInContext(`globalThis.global = globalThis; ${UNKNOWN_THERE}`, realm)
  appScript().runInContext(realm)
  const registry = parts.AppRegistry!() as { runApplication(name: string, start: object): void }
  clock.after(0, () => registry.runApplication('main', { rootTag: 1, initialProps: {}, fabric: true }))

  const wordsOf = ({ props, children }: NativeView): string =>
    String(props.text ?? '') + children.map(wordsOf).join('')

  /** The views that are not covered: those of the newest window, and of each stack's newest page. */
  function front(): NativeView[] {
    const inSight = function* (views: readonly NativeView[]): Generator<NativeView> {
      for (const view of views) {
        const { importantForAccessibility, activityState } = view.props
        // Skip the copies that are used to measure texts, and the pages behind other tabs.
        if (importantForAccessibility === 'no-hide-descendants' || activityState === 0) continue
        yield view
        yield* inSight(view.name === 'RNSScreenStack' ? view.children.slice(-1) : view.children)
      }
    }
    const window = [...screen.views()].findLast(({ name }) => name === 'RCTModalHostView')
    return [...inSight(window ? [window] : screen.roots())]
  }
  const texts = () => front().filter((view) => view.name === 'RCTText' && wordsOf(view).trim())

  const nameOf = (view: NativeView): unknown =>
    view.props.accessibilityLabel ?? (view.name === 'RCTText' ? wordsOf(view) : view.props.placeholder)

  /**
   * Waits for a button with this name, a text with these words or a field with this placeholder. With `kind`, only
   * views whose type contains that word count.
   */
  async function see(name: string, kind = ''): Promise<NativeView> {
    for (let tries = 0; tries < 400; tries++) {
      const found = front().find((view) => nameOf(view) === name && view.name.includes(kind))
      if (found) return found
      await moment(25)
    }
    throw new Error([`no "${name}" among:`, ...texts().map(wordsOf), ...complaints].join('\n'))
  }

  /** Brings the app to the foreground, or sends it to the background. */
  function show(inFront: boolean) {
    clock.stand(!inFront)
    tell('appStateDidChange', { app_state: inFront ? 'active' : 'background' })
  }

  let typed = 0

  return {
    complaints,
    see,
    async press(name: string) {
      const view = await see(name)
      const { x, y, width, height } = screen.frameOf(view)
      const place = { pageX: x + width / 2, pageY: y + height / 2 }
      const touch = { ...place, identifier: 0, target: view.tag, timestamp: performance.now() }
      screen.touch(view, 'topTouchStart', { ...touch, touches: [touch], changedTouches: [touch] })
      screen.touch(view, 'topTouchEnd', { ...touch, touches: [], changedTouches: [touch] })
    },
    /** Replaces the text of a field. */
    async fill(name: string, text: string) {
      typed += 1
      screen.touch(await see(name, 'TextInput'), 'topChange', { text, eventCount: typed })
    },
    show,
    network: network.turn,
    /** Texts on the page that are transparent or have no width. */
    unseen: () =>
      texts()
        .filter((text) => text.props.opacity === 0 || screen.frameOf(text).width < 1)
        .map(wordsOf),
    /** Follows a link to one of the app's pages. */
    open: (path: string) => tell('url', { url: `quorvel:/${path}` }),
    back: () => tell('hardwareBackPress'),
    /** Sends the app to the background, so that it writes what is pending, and then ends it. */
    async close() {
      show(false)
      await moment(50)
      clock.stopAll()
      network.turn(false)
    },
  }
}

export type Phone = ReturnType<typeof startPhone>
