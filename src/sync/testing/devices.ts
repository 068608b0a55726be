import { expect, vi } from 'vitest'
import type { CourseMove, RandomSource } from '@/platform/testing/courses'
import { createMemoryStore, type MemoryStore } from '@/platform/testing/memoryStore'
import { type BrowserWindow, type BrowserWindows, loadInNewWindow } from '@/platform/testing/windows'
import type { TextStore } from '@/platform/textStore'
import type { PulledRow, SyncedItem } from '../records'
import type { ItemCloud } from '../syncedStore'

// For tests that make random moves on a synced store: one account on two phones and in two windows of a browser.

const USER = 'ann'
const ANON = 'anon'
const MINUTE = 60_000
const MONTH = 30 * 24 * 60 * MINUTE

interface AppStore {
  data: { getState(): { offer: unknown } }
  follow(identity: string | null, userId: string | null): void
  answerOffer(yes: boolean): unknown
  saved(): Promise<void>
  stop(): void
}

interface Device {
  storage: MemoryStore
  identity: string
  /** How far the device's clock is ahead, in ms. */
  clock: number
  isOnline: boolean
  /** If false, requests arrive, but their answers are lost. */
  hears: boolean
}

/** The app in one place: a phone, or one of the windows that share a browser. */
export interface TestApp<Store> {
  name: string
  device: Device
  store: Store
  /** The app's browser window; undefined on a phone. */
  window: BrowserWindow | undefined
  /** Restarts the app. Whatever the previous instance still does is neither stored nor sent. */
  open(): void
}

export interface TestAccount<Store> {
  apps: TestApp<Store>[]
  rows: ReadonlyMap<string, PulledRow>
  /** How many ms the fake clock is ahead of the correct time: it shows the time of the device that acted last. */
  ahead: number
}

/** The cloud's rows and a connection to them, for a store that doesn't use an `ItemCloud`. */
export interface Line {
  rows: Map<string, PulledRow>
  /** Makes a request that may be answered late, or fail. */
  call<T>(ask: () => Promise<T>, failed: T): Promise<T>
}

/** Makes no random choices, for tests of a single case. */
export const FIXED_RANDOM_SOURCE: RandomSource = {
  below: () => 0,
  oneIn: () => false,
  oneOf: ([first]) => first!,
}

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const after = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/** The account's rows, under the rules of the service: an older version never replaces a newer one. */
function createCloud() {
  const rows = new Map<string, PulledRow>()
  const isNewer = (id: string, at = '') => !((rows.get(id)?.updated_at ?? '') > at)
  const cloud: ItemCloud<SyncedItem> = {
    pull: async () => structuredClone([...rows.values()]),
    version: async (_, id) => rows.get(id)?.updated_at ?? null,
    async push(_, items, seen) {
      const landed = items.filter(({ id }) => {
        const known = seen?.get(id)?.version
        return !known || (rows.has(id) && isNewer(id, known))
      })
      for (const data of structuredClone(landed)) {
        const { id, updatedAt = '' } = data
        if (isNewer(id, updatedAt)) rows.set(id, { id, data, updated_at: updatedAt, deleted: false })
      }
      return { landed: landed.map(({ id }) => id), settled: landed.length === items.length }
    },
    async softDelete(_, { id, at, from }, upTo = from) {
      if (!rows.has(id) || !isNewer(id, at) || (upTo && !isNewer(id, upTo))) return false
      rows.set(id, { id, data: { from }, updated_at: at, deleted: true })
      return true
    },
    keepRefused() {},
  }
  return { rows, cloud }
}

/** Moves the fake clock to this device's time, `later` ms from now. */
function turnTo<Store>(account: TestAccount<Store>, { device }: TestApp<Store>, later: number): void {
  vi.setSystemTime(Date.now() + later - account.ahead + device.clock)
  account.ahead = device.clock
}

/**
 * Creates a move for a random test: runs `act`, such as an edit, on a random device. The devices may or may not have
 * time to sync before the next move.
 */
export const moveOnRandomDevice =
  <Store, Table extends TestAccount<Store>>(
    act: (
      app: TestApp<Store>,
      table: Table,
      chance: RandomSource,
    ) => string | undefined | Promise<string | undefined>,
  ): CourseMove<Table> =>
  async (table, chance) => {
    const app = chance.oneOf(table.apps)
    // Let messages between windows arrive before the next move.
    await pass(10)
    turnTo(table, app, chance.oneIn(50) ? MONTH : MINUTE + chance.below(MINUTE))
    if (app.window?.isFrozen) {
      app.window.thaw()
      await pass(1)
    }
    const did = await act(app, table, chance)
    if (did) await pass(chance.oneIn(2) ? 100 : 3000)
    return did && `${app.name} ${did}`
  }

/** Tells the app who is signed in, which makes it read the account. */
function tellUser({ store }: TestApp<AppStore>, identity: string): void {
  store.follow(identity, null)
  store.follow(identity, identity === USER ? USER : null)
}

/** Reads the account, and accepts the offer to take in items made while signed out. */
export async function sync(app: TestApp<AppStore>): Promise<void> {
  const { store, device } = app
  tellUser(app, device.identity)
  await pass(2000)
  if (!store.data.getState().offer) return
  store.answerOffer(true)
  await pass(2000)
}

/**
 * Sets up an account with several devices. `load` imports what `make` needs: each app gets its own copy of the modules,
 * as in reality.
 */
export async function setUpTestAccount<Modules, Store extends AppStore>(
  load: () => Promise<Modules>,
  make: (modules: Modules, storage: TextStore, cloud: ItemCloud<SyncedItem>, line: Line) => Store,
) {
  vi.doMock('@/backend/client', () => ({ backend: {} }))
  vi.doMock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))
  const places: { name: string; home: BrowserWindows; modules: Modules; window?: BrowserWindow }[] = []
  for (const names of [['phone'], ['tablet'], ['window', 'second window']]) {
    const home: BrowserWindows = new Set()
    for (const name of names) {
      const modules = await loadInNewWindow(home, load)
      places.push({ name, home, modules, window: [...home].at(-1) })
    }
  }

  function appIn(
    name: string,
    modules: Modules,
    device: Device,
    { rows, cloud }: ReturnType<typeof createCloud>,
    chance: RandomSource,
    window?: BrowserWindow,
  ) {
    let opened = 0
    function start(): Store {
      const own = ++opened
      /** Waits for a random time. Never resolves if the app has been closed by then. */
      const whileOpen = async (longest: number) => {
        await after(chance.below(longest))
        while (window?.isFrozen) await after(100)
        if (own !== opened) await new Promise(() => {})
      }
      const call = async <T>(ask: () => Promise<T>, failed: T): Promise<T> => {
        // A frozen window starts no new requests; those already running continue once it is thawed.
        if (window?.isFrozen) return failed
        await whileOpen(300)
        if (!device.isOnline) return failed
        const answer = await ask()
        await whileOpen(300)
        return device.hears ? answer : failed
      }
      const storage: TextStore = {
        ...device.storage,
        async setMany(changes) {
          await whileOpen(30)
          await device.storage.setMany(changes)
        },
      }
      const items: ItemCloud<SyncedItem> = {
        pull: (...args) => call(() => cloud.pull(...args), null),
        version: (...args) => call(() => cloud.version(...args), null),
        push: (...args) => call(() => cloud.push(...args), { landed: [], settled: false }),
        softDelete: (...args) => call(() => cloud.softDelete(...args), false),
        keepRefused() {},
      }
      return make(modules, storage, items, { rows, call })
    }
    const app: TestApp<Store> = {
      name,
      device,
      window,
      store: start(),
      open() {
        app.store.stop()
        app.store = start()
      },
    }
    return app
  }

  const signs = moveOnRandomDevice<Store, TestAccount<Store>>(async ({ device }, { apps }, chance) => {
    // Keeps most devices signed in.
    if (device.identity === USER && !chance.oneIn(4)) return
    const identity = device.identity === USER ? ANON : USER
    device.identity = identity
    for (const app of apps) {
      if (app.device !== device) continue
      // Once a frozen window runs again, tell it who is signed in.
      if (app.window?.isFrozen) app.window.hear(() => tellUser(app, identity))
      else await sync(app)
    }
    return identity === USER ? 'signs in' : 'signs out'
  })
  const starts = moveOnRandomDevice<Store, TestAccount<Store>>(async (app, _, chance) => {
    const isKilled = chance.oneIn(2)
    if (!isKilled) void app.store.saved()
    if (!isKilled) await pass(100)
    app.open()
    await sync(app)
    return isKilled ? 'is killed and restarts' : 'restarts'
  })
  const setsClock = moveOnRandomDevice<Store, TestAccount<Store>>(({ device }, _, chance) => {
    device.clock = chance.oneOf([0, 0, -24 * 60, 24 * 60, 60, -60]) * MINUTE
    return `sets its clock ${device.clock / MINUTE} minutes ahead`
  })
  const connects = moveOnRandomDevice<Store, TestAccount<Store>>(({ device }, _, chance) => {
    device.isOnline = !chance.oneIn(3)
    device.hears = !chance.oneIn(3)
    return device.isOnline ? (device.hears ? 'is online' : 'gets no answers') : 'is offline'
  })

  const freezes: CourseMove<TestAccount<Store>> = ({ apps }) => {
    const app = apps.at(-1)!
    if (!app.window || app.window.isFrozen) return
    app.window.isFrozen = true
    return `${app.name} is frozen`
  }

  /** Syncs all apps in turn until nothing more is sent. */
  async function calm<Item>(account: TestAccount<Store>): Promise<Item[]> {
    const { apps, rows } = account
    for (const { window } of apps) window?.thaw()
    for (const { device } of apps) Object.assign(device, { identity: USER, isOnline: true, hears: true })
    const held = () => JSON.stringify([...rows])
    let before: string | undefined
    for (let round = 0; round < 5 && before !== held(); round++) {
      before = held()
      for (const app of apps) {
        turnTo(account, app, MINUTE)
        await sync(app)
      }
    }
    expect(held(), 'still sending').toBe(before)
    return [...rows.values()].flatMap(({ data, deleted }) => (deleted ? [] : [data as Item]))
  }

  return {
    moves: [
      [2, signs],
      [2, starts],
      [4, connects],
      [2, setsClock],
      [4, freezes],
    ] as [number, CourseMove<TestAccount<Store>>][],
    async begin(chance: RandomSource): Promise<TestAccount<Store>> {
      const cloud = createCloud()
      const devices = new Map<object, Device>()
      const apps = places.map(({ name, home, modules, window }) => {
        window?.empty()
        const device = devices.get(home) ?? {
          storage: createMemoryStore(),
          identity: USER,
          clock: chance.oneOf([0, 0, 0, -5, 5, -60, 60]) * MINUTE,
          isOnline: true,
          hears: true,
        }
        devices.set(home, device)
        return appIn(name, modules, device, cloud, chance, window)
      })
      for (const app of apps) await sync(app)
      return { apps, rows: cloud.rows, ahead: 0 }
    },
    calm,
    /** Syncs all apps, and checks that they hold the same items. */
    async rest<Item extends SyncedItem>(
      account: TestAccount<Store>,
      itemsOf: (store: Store) => readonly Item[],
    ) {
      const byId = (items: readonly SyncedItem[]) => Object.fromEntries(items.map((item) => [item.id, item]))
      const stored = await calm<Item>(account)
      for (const { name, store } of account.apps) expect(byId(itemsOf(store)), name).toEqual(byId(stored))
      return stored
    },
    clear({ apps }: Pick<TestAccount<Store>, 'apps'>) {
      for (const { store } of apps) store.stop()
    },
  }
}
