/*
 * Plays histories of edits, sign-outs, restarts and lost connections on simulated devices that
 * share one in-memory cloud, and checks that the devices end up alike with nothing lost. `play`
 * draws its steps from a seeded random source, so that a failing seed can be run again, and sets
 * the fake clock to the acting device's time before each step. The devices run real synced stores,
 * which reach `createCloud` through a link that can fail in two ways. Three tests replay fixed
 * sequences on such devices, and the last one plays random schedules on the prefs module through a
 * mocked backend client.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { seededRandom } from '@/basics/seededRandom'
import { removeGame } from '@/killteam/lists/games'
import type { KTRoster } from '@/killteam/lists/records'
import { ROSTERS } from '@/killteam/lists/savedRosters'
import { testGame, testRoster } from '@/killteam/testing'
import { stampAside, stampEdit } from '@/lists/stamps'
import { GANGS } from '@/necromunda/lists/savedGangs'
import { testGang } from '@/necromunda/testing'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import type { PrefRow } from '@/prefs/prefsSync'
import { recordFromSession } from '@/w40k/battle/store/battleRecord'
import { BATTLES } from '@/w40k/battle/store/savedBattles'
import { battle } from '@/w40k/battle/testing'
import type { ItemKind } from './itemKind'
import type { PulledRow, SyncedItem } from './records'
import { createSyncedStore, type ItemCloud } from './syncedStore'
import { KINDS } from './testing/kinds'
import { instant } from './times'

/**
 * Hoisted because `vi.mock` calls are moved above the imports and a factory needs this object. The
 * mock looks `from` up at each call, so the settings test can put in a new service for each seed.
 */
const service = vi.hoisted(() => ({ from: (): unknown => undefined }))
vi.mock('@/backend/client', () => ({ backend: { from: () => service.from() } }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))
// No window messages pass, so devices that live in this one process don't hear of each other that
// way.
vi.mock('@/platform/windows', () => ({ tellOtherWindows() {}, onOtherWindow: () => () => {} }))

/** More of them by hand: SCHEDULES=5000 npx vitest run src/sync/schedules. */
const SCHEDULES = Number(process.env.SCHEDULES ?? 60)
/**
 * To play one schedule again, take the seed from the failure message: FIRST_SCHEDULE=37 with
 * SCHEDULES=1 plays seed 37 alone.
 */
const FIRST = Number(process.env.FIRST_SCHEDULE ?? 1)
const STEPS = 24
const USER = 'ann'

interface Item extends SyncedItem {
  name: string
  updatedAt: string
}

/** What an item says is told by its name; `addition` is what outlives the version that it was made to. */
interface Store {
  title: string
  kind: Pick<ItemKind<Item, string>, 'read' | 'stampAside' | 'setApart' | 'withRest'>
  make(id: string, name: string, updatedAt: string): Item
  add?(item: Item, addition: string): Item
  /** Whether an addition is no edit of the item itself. */
  addsAside?: boolean
  /** Takes an addition out that was made by mistake. */
  drop?(item: Item, addition: string): Item
  /**
   * Required for a kind without `setApart`, since the checks at the end of `play` call it there
   * without testing for it.
   */
  additions?(item: Item): string[]
}

const STORES: (Omit<Store, 'kind'> & { kind: object })[] = [
  ...KINDS.map(({ title, kind, make }) => ({
    title,
    kind,
    make: (id: string, name: string, updatedAt: string) => make({ id, name, updatedAt }),
  })),
  { title: 'gangs', kind: GANGS, make: (id, name, updatedAt) => testGang(id, { name, updatedAt }) },
  {
    title: 'kill team rosters',
    kind: ROSTERS,
    make: (id, name, updatedAt) => testRoster(id, { name, updatedAt }),
    // `Object(...)` is typed `any`, which gives access to fields that `Item` doesn't declare.
    add: (item, id) => ({ ...item, games: [testGame(id), ...(Object(item).games ?? [])] }),
    addsAside: true,
    drop: (item, id) => removeGame(item as Item & KTRoster, id) as Item & KTRoster,
    additions: (item) => (Object(item).games ?? []).map((game: { id: string }) => game.id),
  },
  {
    title: 'logged games',
    kind: BATTLES,
    make: (id, name, updatedAt) => ({
      ...recordFromSession(battle()),
      id,
      name,
      createdAt: updatedAt,
      updatedAt,
    }),
    add: (item, text) => ({
      ...item,
      notes: `${Object(item).notes ?? ''} ${text}`,
      noteEdits: [...(Object(item).noteEdits ?? []), text],
    }),
    // Notes of ' e101 e105' split into '', 'e101' and 'e105'; the filter drops the empty text that
    // the leading space leaves.
    additions: (item) => (Object(item).notes ?? '').split(/\s+/).filter(Boolean),
  },
]

/** The rows of one account, with the rules of the service: nothing older takes the place of something newer. */
function createCloud() {
  const rows = new Map<string, PulledRow>()
  // Also true for an equal time, so a version with the same time as the row may replace it.
  const isNewer = (id: string, at: string) => !(instant(rows.get(id)?.updated_at) > instant(at))
  return {
    rows,
    pull: async () => [...rows.values()],
    version: async (_: string, id: string) => rows.get(id)?.updated_at ?? null,
    async push(_, items, seen) {
      const landed: string[] = []
      for (const item of items) {
        const { id, updatedAt } = item
        const known = seen?.get(id)?.version
        // Refused if the row has moved on since the version that the sender last saw: a known
        // 10:00 against a row of 10:05 keeps the item out of `landed`, which makes `settled`
        // false.
        if (known && (!rows.has(id) || !isNewer(id, known))) continue
        // An item older than the row isn't stored, yet it still counts as landed.
        if (isNewer(id, updatedAt)) rows.set(id, { id, data: item, updated_at: updatedAt, deleted: false })
        landed.push(id)
      }
      return { landed, settled: landed.length === items.length }
    },
    async softDelete(_, { id, at, from }, upTo = from) {
      // `upTo` is the latest version that the deletion may cover, by default the one it was made
      // from. With `from` at 10:00 and a row of 10:10, a deletion made at 10:20 is refused,
      // although it is later than the row.
      if (!rows.has(id) || !isNewer(id, at) || (upTo && !isNewer(id, upTo))) return false
      // The row stays as a mark of the deletion, so that other devices learn of it when they pull.
      rows.set(id, { id, data: { from }, updated_at: at, deleted: true })
      return true
    },
    keepRefused() {},
  } satisfies ItemCloud<Item> & { rows: typeof rows }
}

function createDevice({ kind }: Store, cloud: ItemCloud<Item>, clock: number) {
  const storage = createMemoryStore()
  // Offline, a request doesn't reach the cloud at all. Without `hears` it does its work there and
  // only the answer is lost, so the device takes a change for failed that has in fact been made.
  const link = { online: true, hears: true }
  const call = async <T>(request: () => Promise<T>, failed: T): Promise<T> => {
    if (!link.online) return failed
    const answer = await request()
    return link.hears ? answer : failed
  }
  const faulty: ItemCloud<Item> = {
    pull: (...args) => call(() => cloud.pull(...args), null),
    version: (...args) => call(() => cloud.version(...args), null),
    push: (...args) => call(() => cloud.push(...args), { landed: [], settled: false }),
    softDelete: (...args) => call(() => cloud.softDelete(...args), false),
    keepRefused() {},
  }
  // The order matters: `KINDS[1]` fills in what the tested kind leaves out, but its `setApart` is
  // cleared first, so that a kind without one is really tested without it. The keys come last, so
  // every kind is stored under the same ones.
  const whole = { ...KINDS[1]!.kind, setApart: undefined, ...kind, name: 'test', keys: KINDS[1]!.kind.keys }
  let identity = USER
  const open = () => createSyncedStore(storage, whole as ItemKind<Item, string>, faulty)
  let store = open()
  // All devices share one fake clock, so this also runs timers of the other devices that fall due
  // within these 1500 ms.
  const settle = () => vi.advanceTimersByTimeAsync(1500)
  async function follow(next = identity) {
    identity = next
    store.follow(identity, null)
    store.follow(identity, identity === USER ? USER : null)
    await settle()
    // Signed-out items are taken into the account whenever they are offered. Otherwise they would
    // stay behind, and edits that `play` still expects would be missing at the end.
    if (store.data.getState().offer) await store.answerOffer(true)
    await settle()
  }
  return {
    link,
    clock,
    follow,
    settle,
    items: () => store.data.getState().items,
    isSignedIn: () => identity === USER,
    add: (item: Item) => store.change({ items: [item, ...store.data.getState().items] }),
    edit: (id: string, next: (item: Item) => Item) =>
      store.replace(id, (item, time) => stampEdit(next(item), time)),
    editAside: (id: string, next: (item: Item) => Item) =>
      store.replace(id, (item, time) => stampAside(next(item), time)),
    remove: (item: Item) => store.remove(item),
    async restart() {
      // Saving has to finish first, because the new store knows only what it finds in `storage`.
      await store.saved()
      store.stop()
      store = open()
      await follow()
    },
    stop: () => store.stop(),
  }
}

type Device = ReturnType<typeof createDevice>

/** The edit that an item's name tells, also of a version that was kept apart. */
const editIn = ({ name }: Item) => /\be\d+\b/.exec(name)![0]

/**
 * Each call of `random` uses up one draw, so adding or moving one changes the schedules of all
 * seeds.
 */
async function play(store: Store, seed: number) {
  const random = seededRandom(seed)
  const oneOf = <T>(options: readonly T[]): T => options[Math.floor(random() * options.length)]!
  const cloud = createCloud()
  let now = Date.parse('2026-03-01T10:00:00.000Z')
  // Three times in five the clock is right; otherwise it is an hour slow or an hour fast.
  const offset = () => oneOf([0, 0, 0, -3_600_000, 3_600_000])
  const devices = [createDevice(store, cloud, offset()), createDevice(store, cloud, offset())]
  /** Edits on which no other one was built, and that nobody has deleted. */
  const wanted = new Set<string>()
  const additions = new Set<string>()
  // Additions taken out again, which must not come back from the other device's version.
  const dropped = new Set<string>()
  /** By item, the edit with the latest time. */
  const latest = new Map<string, { at: number; edit: string }>()
  // Of equal length, so that none is part of another.
  let edits = 100
  const log: string[] = []

  // Goes by the time stamped on the item, not by the order of calls: after a version of 11:05 from
  // a fast clock, one of 10:06 changes nothing. Of equal times, the later call wins.
  const note = (id: string, edit: string, item: Item | undefined) => {
    const at = instant(item?.updatedAt)
    if (at >= (latest.get(id)?.at ?? 0)) latest.set(id, { at, edit })
  }
  for (const device of devices) await device.follow()
  for (let step = 0; step < STEPS; step++) {
    const device = oneOf(devices)
    const who = devices.indexOf(device)
    now += 60_000 + Math.floor(random() * 60_000)
    // This moves the clock without running any timers, so delayed work of earlier steps is still
    // waiting.
    vi.setSystemTime(now + device.clock)
    const edit = `e${++edits}`
    // Undefined if the device has no items, despite the type; the step then makes one.
    const item = oneOf(device.items())
    // One roll picks the action. With `add`: up to 0.15 make an item, to 0.35 edit, to 0.6 add or
    // drop. Without it: edit up to 0.5, then delete up to 0.6. A device with three items edits
    // instead of making a fourth. Items of a kind with `add` are never deleted.
    const does = random()
    if (!item || (does < 0.15 && device.items().length < 3)) {
      const made = store.make(`i${edits}`, edit, new Date().toISOString())
      device.add(made)
      wanted.add(edit)
      note(made.id, edit, made)
      log.push(`${who} makes ${made.id} ${edit}`)
    } else if (does < (store.add ? 0.35 : 0.5)) {
      // The new edit builds on this one, which therefore needn't survive.
      wanted.delete(editIn(item))
      wanted.add(edit)
      device.edit(item.id, (before) => ({ ...before, name: edit }))
      // The item is read again after the edit, because the store gives it its time.
      note(
        item.id,
        edit,
        device.items().find(({ id }) => id === item.id),
      )
      log.push(`${who} edits ${item.id} ${editIn(item)} to ${edit}`)
    } else if (does < 0.6 && store.add) {
      const change = store.addsAside ? device.editAside : device.edit
      // Without earlier additions `mistaken` is undefined, and the step adds one instead.
      const [mistaken] = store.drop && random() < 0.3 ? store.additions!(item) : []
      if (mistaken) {
        change(item.id, (before) => store.drop!(before, mistaken))
        additions.delete(mistaken)
        dropped.add(mistaken)
      } else {
        change(item.id, (before) => store.add!(before, edit))
        additions.add(edit)
      }
      // An addition that counts as an edit renews the item's time but not its name, so the old
      // edit is noted with the new time.
      if (!store.addsAside)
        note(
          item.id,
          editIn(item),
          device.items().find(({ id }) => id === item.id),
        )
      log.push(`${who} ${mistaken ? `drops ${mistaken} from` : `adds ${edit} to`} ${item.id}`)
    } else if (does < 0.6) {
      wanted.delete(editIn(item))
      device.remove(item)
      log.push(`${who} deletes ${item.id} ${editIn(item)}`)
    } else if (does < 0.7) {
      log.push(`${who} ${device.isSignedIn() ? 'signs out' : 'signs in'}`)
      await device.follow(device.isSignedIn() ? 'anon' : USER)
    } else if (does < 0.8) {
      log.push(`${who} starts anew`)
      await device.restart()
    } else {
      // The link stays like this until another roll changes it or the schedule ends.
      device.link.online = random() < 0.6
      device.link.hears = random() < 0.8
      log.push(`${who} ${JSON.stringify(device.link)}`)
    }
    // In the other half of the steps, the next action meets changes that are still waiting to be
    // sent.
    if (random() < 0.5) await device.settle()
  }
  // Everyone is signed in and online now. Several rounds are needed, since what the second device
  // sends can reach the first one only in the next round.
  for (const device of [...devices, ...devices, ...devices]) {
    Object.assign(device.link, { online: true, hears: true })
    now += 60_000
    vi.setSystemTime(now + device.clock)
    await device.follow(USER)
  }
  for (const device of devices) device.stop()
  const told = `schedule ${seed}\n${log.join('\n')}`
  // Keyed by id and with sorted additions, so that a different order on the two devices doesn't
  // count as a difference.
  const [one, other] = devices.map((device) =>
    Object.fromEntries(device.items().map((item) => [item.id, [item.name, store.additions?.(item).sort()]])),
  )
  expect(one, told).toEqual(other)
  const items = devices[0]!.items()
  if (store.kind.setApart) {
    const there = items.map(editIn)
    // Versions in conflict are kept as separate items here, so each wanted edit must be found in
    // some item. Further items are allowed.
    expect(
      [...wanted].filter((edit) => !there.includes(edit)),
      told,
    ).toEqual([])
  } else {
    // Here versions are joined under one id, and the name with the latest time must win. `latest`
    // keeps deleted items too, which works only because kinds with `add` never delete.
    const newest = Object.fromEntries([...latest].map(([id, { edit }]) => [id, edit]))
    expect(Object.fromEntries(items.map((item) => [item.id, editIn(item)])), told).toEqual(newest)
    const there = items.flatMap((item) => store.additions!(item))
    expect(
      [...additions].filter((edit) => !there.includes(edit)),
      told,
    ).toEqual([])
    expect(
      there.filter((edit) => dropped.has(edit)),
      told,
    ).toEqual([])
  }
}

// Fake timers must be in place before a store is created, as `settle` can't advance real ones.
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers())

test('what joins two versions by itself is no later than what a player changes next', async () => {
  const store = STORES.find(({ title }) => title === 'kill team rosters') as Store
  const cloud = createCloud()
  const [phone, tablet] = [createDevice(store, cloud, 0), createDevice(store, cloud, 0)]
  const at = (clock: string) => vi.setSystemTime(new Date(`2026-03-01T${clock}:00.000Z`))
  const rename = (name: string) => tablet.edit('i', (item) => ({ ...item, name }))
  at('10:00')
  await phone.follow()
  phone.add(store.make('i', 'e1', new Date().toISOString()))
  await phone.settle()
  await tablet.follow()
  phone.link.online = false
  phone.editAside('i', (item) => store.add!(item, 'game'))
  at('10:10')
  rename('e2')
  await tablet.settle()
  tablet.link.online = false
  at('10:20')
  rename('e3')
  at('10:30')
  // The phone joins its game with 'e2' first. If that joined version bore the time 10:30, it would
  // beat the tablet's 'e3' of 10:20, and the later rename would be lost.
  for (const device of [phone, tablet, phone]) {
    device.link.online = true
    await device.follow()
  }
  for (const device of [phone, tablet]) {
    expect(device.items().map((item) => [item.name, store.additions!(item)])).toEqual([['e3', ['game']]])
    device.stop()
  }
})

test('of an item whose time is ahead of their clocks, two devices make versions of one time: a third one keeps both', async () => {
  const store = STORES.find(({ title }) => title === 'gangs') as Store
  const cloud = createCloud()
  const devices = [0, 0, 0].map(() => createDevice(store, cloud, 0))
  const [first, second, ahead] = devices as [Device, Device, Device]
  const rename = (device: Device, name: string) => device.edit('i', (item) => ({ ...item, name }))
  vi.setSystemTime(new Date('2026-03-01T10:00:00.000Z'))
  await first.follow()
  // The item is stamped 11:00 while the clocks say 10:00, so the next two edits are both made
  // before the time of the version they build on.
  first.add(store.make('i', 'e1', '2026-03-01T11:00:00.000Z'))
  for (const device of devices) await device.follow()
  rename(first, 'e2')
  rename(second, 'e3')
  vi.setSystemTime(new Date('2026-03-01T11:10:00.000Z'))
  rename(ahead, 'e4')
  for (const device of [...devices, ...devices]) await device.follow()
  for (const device of devices) {
    // One version keeps the id 'i' and the others become copies; the names are sorted because
    // their order may differ between devices.
    expect(device.items().map(editIn).sort()).toEqual(['e2', 'e3', 'e4'])
    device.stop()
  }
})

test('who deletes an item before hearing that the cloud has it loses nothing that was made of it elsewhere', async () => {
  const store = STORES.find(({ title }) => title === 'gangs') as Store
  const cloud = createCloud()
  const [phone, tablet] = [createDevice(store, cloud, 0), createDevice(store, cloud, 0)]
  const at = (clock: string) => vi.setSystemTime(new Date(`2026-03-01T${clock}:00.000Z`))
  at('10:00')
  await phone.follow()
  // The cloud receives 'e1', but the phone never hears so and can't tell that others may have
  // built on it.
  phone.link.hears = false
  phone.add(store.make('i', 'e1', new Date().toISOString()))
  await phone.settle()
  await tablet.follow()
  at('10:10')
  tablet.edit('i', (item) => ({ ...item, name: 'e2' }))
  await tablet.settle()
  at('10:20')
  phone.edit('i', (item) => ({ ...item, name: 'e3' }))
  // The deletion at 10:20 is later than the tablet's 'e2' of 10:10, so a comparison of times alone
  // would delete work that the phone has never seen.
  phone.remove(phone.items()[0]!)
  await phone.settle()
  phone.link.hears = true
  for (const device of [phone, tablet, phone]) await device.follow()
  for (const device of [phone, tablet]) {
    expect(device.items().map(editIn)).toEqual(['e2'])
    device.stop()
  }
})

test.each(STORES as Store[])(
  'two devices with faults, wrong clocks and sign-outs lose none of the $title',
  async (store) => {
    // All seeds of a kind run in one test, which is why its time limit grows with their number.
    for (let seed = FIRST; seed < FIRST + SCHEDULES; seed++) await play(store, seed)
  },
  20_000 + SCHEDULES * 1000,
)

test('two devices with faults and wrong clocks agree on a setting, and none falls back to what was changed since', async () => {
  const KEY = 'quorvel.prefs.unitSort'
  const modules: typeof import('@/prefs/prefsSync')[] = []
  for (const _ of [0, 1]) {
    // Each import after a reset gives a fresh copy of the module, so that each device has its own
    // module state.
    vi.resetModules()
    modules.push(await import('@/prefs/prefsSync'))
  }
  for (let seed = FIRST; seed < FIRST + SCHEDULES; seed++) {
    const random = seededRandom(seed)
    const rows = new Map<string, PrefRow>()
    const link = { online: true, hears: true }
    const lost = { data: null, error: { message: 'offline' } }
    service.from = () => ({
      select: () => ({ eq: async () => (link.online ? { data: [...rows.values()], error: null } : lost) }),
      async upsert(sent: PrefRow[]) {
        if (!link.online) return lost
        for (const row of sent)
          if (!(instant(rows.get(row.key)?.updated_at) > instant(row.updated_at))) rows.set(row.key, row)
        // The rows are stored by now, even if the sender is told that it failed.
        return link.hears ? { error: null } : lost
      },
    })
    // The stores are new for each seed while the modules live on, so `sync` installs the store
    // again each time. Clocks are up to an hour off either way.
    const devices = modules.map((prefs) => ({
      prefs,
      store: createMemoryStore(),
      clock: (random() - 0.5) * 7_200_000,
    }))
    let now = Date.parse('2026-03-01T10:00:00.000Z')
    const wanted = new Set<string>()
    const sync = async ({ prefs, store, clock }: (typeof devices)[number]) => {
      now += 60_000
      vi.setSystemTime(now + clock)
      prefs.installPrefsCloud(store)
      prefs.setPrefsUser(USER)
      await prefs.syncPrefs('test')
      await vi.advanceTimersByTimeAsync(1)
    }
    for (let step = 0; step < STEPS; step++) {
      const device = devices[random() < 0.5 ? 0 : 1]!
      const { texts } = device.store
      if (random() < 0.5) {
        // A value that was overwritten on the device that held it must not win any more. Both
        // devices' last values may be wanted at once, and either may win.
        wanted.delete(texts.get(KEY) ?? '')
        texts.set(KEY, `v${step}`)
        wanted.add(`v${step}`)
      }
      Object.assign(link, { online: random() < 0.7, hears: random() < 0.7 })
      if (random() < 0.6) await sync(device)
    }
    Object.assign(link, { online: true, hears: true })
    for (const device of [...devices, ...devices]) await sync(device)
    const [one, other] = devices.map(({ store }) => store.texts.get(KEY))
    // The seed is on both sides only so that a failure shows it.
    expect([seed, one]).toEqual([seed, other])
    expect([seed, one === undefined || wanted.has(one)]).toEqual([seed, true])
  }
})
