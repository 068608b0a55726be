/*
 * Plays random courses of moves on three running copies of the photo store and its sync engine,
 * then checks that they agree on each key and hold a version that no later change replaced.
 * `begin` builds the apps on modules loaded once for each place and joins their engines by a lossy
 * channel. Two of the apps share one device, with its storage and files, but each has its own
 * store and engine. Time is faked, so whatever waits on a timer stands still until `pass` is
 * called.
 */
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { expect, vi } from 'vitest'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import { type BrowserWindow, type BrowserWindows, loadInNewWindow } from '@/platform/testing/windows'
import type { PhotoStore } from './photoStore'
import type { PhotoSyncEngine } from './sync/engine'
import { memoryFiles } from './testing'

// Replaces the real digest, which the test's fake clock doesn't wait for.
vi.mock('@/platform/sha256', () => ({
  sha256OfBytes: async (bytes: Uint8Array) => bytesToHex(sha256(bytes)),
}))

const KEYS = ['orks:boyz', 'art:orks']
const SECRET = new Uint8Array(32).fill(7)

const load = async () => ({ ...(await import('./photoStore')), ...(await import('./sync/engine')) })
const places: {
  name: string
  home: BrowserWindows
  modules: Awaited<ReturnType<typeof load>>
  window?: BrowserWindow
}[] = []
// Both names of the second group get the same `home` set. `begin` looks devices up by that set,
// which is how two windows come to share one storage.
for (const names of [['tablet'], ['window', 'second window']]) {
  const home: BrowserWindows = new Set()
  for (const name of names) {
    const modules = await loadInNewWindow(home, load)
    places.push({ name, home, modules, window: [...home].at(-1) })
  }
}

interface Device {
  id: string
  storage: ReturnType<typeof createMemoryStore>
  files: ReturnType<typeof memoryFiles>
  isOnline: boolean
}

interface App {
  name: string
  device: Device
  window?: BrowserWindow
  store: PhotoStore
  engine: PhotoSyncEngine
  open(): Promise<void>
}

interface Table {
  apps: App[]
  made: number
  /**
   * For each photo key, the versions (pictures or deletions) that no later change has replaced. One of them must win in
   * the end.
   */
  wanted: Map<string, Set<string>>
}

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** What a device has under a key: a picture, identified by its bytes, or the time of its deletion. */
function versionIn({ store, device }: App, key: string): string | undefined {
  const photo = store.data.getState().index.get(key)
  // The bytes tell versions apart: the picture made from byte 12 reads "picture 12". A photo whose
  // file is missing gives "picture undefined", which matches no wanted version.
  if (photo) return `picture ${device.files.folder.get(photo.file)?.join('')}`
  const gone = store.tombstones().get(key)
  return gone ? `deletion ${gone}` : undefined
}

async function begin(chance: RandomSource): Promise<Table> {
  const devices = new Map<BrowserWindows, Device>()
  const listeners = new Map<App, (envelope: unknown) => void>()
  const apps: App[] = []
  for (const { name, home, modules, window } of places) {
    const device = devices.get(home) ?? {
      id: name,
      storage: createMemoryStore(),
      files: memoryFiles(),
      isOnline: true,
    }
    devices.set(home, device)
    const app = { name, device, window } as App
    app.open = async () => {
      // The function that `listen` returns deletes by app, not by handle. Called after the new
      // engine has begun to listen, it would cut off the new one, so the old engine is closed
      // first.
      app.engine?.close()
      window?.empty()
      const store = modules.createPhotoStore({ ...device, keepsTombstones: async () => true })
      app.store = store
      void store.start()
      await pass(100)
      app.engine = modules.createPhotoSyncEngine({
        deviceId: device.id,
        label: name,
        key: SECRET,
        store,
        wire: {
          listen(handle) {
            listeners.set(app, handle)
            return () => void listeners.delete(app)
          },
          // Each receiver misses a message with a chance of one in ten, and the delays differ, so
          // messages can overtake each other. The sender gets true even if nobody receives it.
          async send(envelope) {
            if (!device.isOnline || app.window?.isFrozen) return false
            for (const [other, handle] of listeners)
              if (other !== app && other.device.isOnline && !other.window?.isFrozen && !chance.oneIn(10))
                setTimeout(handle, 10 + chance.below(200), envelope)
            return true
          },
        },
      })
      store.changed.on(app.engine.announce)
      app.engine.start()
    }
    await app.open()
    apps.push(app)
  }
  return { apps, made: 0, wanted: new Map(KEYS.map((key) => [key, new Set()])) }
}

const somewhere =
  (act: (app: App, table: Table, chance: RandomSource) => Promise<string | undefined>): CourseMove<Table> =>
  async (table, chance) => {
    const app = chance.oneOf(table.apps)
    app.window?.thaw()
    await pass(10)
    const did = await act(app, table, chance)
    await pass(chance.oneOf([1, 100, 30_000]))
    return did && `${app.name} ${did}`
  }

/**
 * Only the version that this app had before is struck off. If the tablet and a window both show
 * picture 3 and, unsynced, pick 4 and 5, then both 4 and 5 stay in `wanted`, and either may win.
 */
const change = (act: (app: App, key: string, table: Table) => Promise<void> | undefined) =>
  somewhere(async (app, table, chance) => {
    const key = chance.oneOf(KEYS)
    const before = versionIn(app, key)
    // Not awaited yet: the change may need timers, which run only during the `pass` below.
    const acting = act(app, key, table)
    if (!acting) return
    await pass(20)
    await acting
    const now = versionIn(app, key)!
    const wanted = table.wanted.get(key)!
    wanted.delete(before ?? '')
    wanted.add(now)
    return `changes ${key} from ${before} to ${now}`
  })

const picks = change(({ store, device }, key, table) => {
  const pick = `pick-${++table.made}`
  device.files.picks.set(pick, new Uint8Array([table.made]))
  return store.put(key, pick)
})
const deletes = change((app, key) =>
  app.store.data.getState().index.has(key) ? app.store.remove(key) : undefined,
)
const starts = somewhere(async (app) => {
  await app.open()
  return 'restarts'
})
const connects = somewhere(async ({ device }) => {
  device.isOnline = !device.isOnline
  return device.isOnline ? 'is online' : 'is offline'
})
const setsClock: CourseMove<Table> = (_, chance) => {
  const hours = chance.oneOf([-24, -1, 1, 24])
  vi.setSystemTime(Date.now() + hours * 3_600_000)
  return `the clocks are changed by ${hours} hours`
}
/**
 * Only the last app, the second window, can freeze. It stays so until a later move picks it or the
 * course ends.
 */
const freezes: CourseMove<Table> = ({ apps }) => {
  const { name, window } = apps.at(-1)!
  if (!window || window.isFrozen) return
  window.isFrozen = true
  return `${name} is frozen`
}

playRandomCourses<Table>(
  'no picture is lost or falls back to an earlier one, in whatever window it was picked',
  {
    times: 20,
    length: 40,
    begin,
    moves: [
      [6, picks],
      [2, deletes],
      [1, starts],
      [2, connects],
      [2, freezes],
      [1, setsClock],
    ],
    // Everything is connected and thawed first, since apps that can't hear each other could never
    // agree. A key that was never changed has no versions, so there only agreement is checked.
    async end({ apps, wanted }) {
      for (const { device, window } of apps) {
        device.isOnline = true
        window?.thaw()
      }
      await pass(120_000)
      for (const [key, versions] of wanted) {
        const there = apps.map((app) => versionIn(app, key))
        expect(new Set(there).size, `${key}: ${there}`).toBe(1)
        if (versions.size) expect([...versions], key).toContain(there[0])
      }
    },
    clear({ apps }) {
      for (const { engine } of apps) engine.close()
    },
  },
)
