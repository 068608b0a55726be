import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createMemoryStore, type MemoryStore } from '@/platform/testing/memoryStore'
import { type EditRefusal, onEditRefused } from './editGuard'
import { onRosterEvent, type RosterEvent } from './events'
import { createListStore, type ListCloud } from './listStore'
import { setNewListsBecomeActive } from './newListsActive'
import { listOperations } from './operations'
import type { Roster } from './records'
import { entry, list } from './testing'

const foreground = vi.hoisted(() => new Set<() => void>())
vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/windows', () => {
  const windows = new Set<(message: unknown) => void>()
  let telling = false
  return {
    tellOtherWindows(message: unknown) {
      expect(telling).toBe(false)
      telling = true
      for (const hear of windows) hear(message)
      telling = false
    },
    onOtherWindow(hear: (message: unknown) => void) {
      windows.add(hear)
      return () => windows.delete(hear)
    },
  }
})
vi.mock('@/platform/appState', () => ({
  onAppActivity(listener: (activity: string) => void) {
    const come = () => listener('active')
    foreground.add(come)
    return () => foreground.delete(come)
  },
}))

const offline: ListCloud = {
  pullRosters: async () => null,
  pushRosters: async () => [],
  softDeleteRoster: async () => false,
  keepRefused() {},
}

const named = (id: string, more: Partial<Roster> = {}) => list([], { id, name: id, ...more })
const shelf = (...lists: unknown[]) => JSON.stringify(lists)
const newList = {
  name: 'new',
  edition: '11e',
  factionId: 'orks',
  factionName: 'Orks',
  pointsLimit: 500,
} as const

const stops: (() => void)[] = []

let quit = () => {}

/** The app started on what a device keeps; whatever ran before has been killed, unless this is a further window. */
async function start(storage: MemoryStore, identity = 'anon', beside = false, cloud = offline) {
  if (!beside) quit()
  const store = createListStore(storage, cloud)
  quit = store.stop
  stops.push(store.stop)
  const open = async (user: string) => {
    store.follow(user, user === 'anon' ? null : user)
    await vi.advanceTimersByTimeAsync(0)
  }
  await open(identity)
  const ids = () =>
    store.data
      .getState()
      .rosters.map(({ id }) => id)
      .sort()
  return { store, open, ids, state: store.data.getState, ...listOperations(store) }
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-01T10:00:00.000Z') })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  for (const stop of stops.splice(0)) stop()
  vi.useRealTimers()
})

describe('what the device keeps', () => {
  test('a text that cannot be read whole is copied aside before it is written over', async () => {
    const key = 'quorvel.rosters.v1:anon'
    const broken = createMemoryStore({ [key]: '[{"id":' })
    expect((await start(broken)).ids()).toEqual([])
    const torn = shelf(named('a'), { name: 'no id' }, named('b'))
    const mixed = createMemoryStore({ [key]: torn })
    expect((await start(mixed)).ids()).toEqual(['a', 'b'])
    await vi.advanceTimersByTimeAsync(0)
    expect(broken.texts.get(`${key}.unreadable`)).toBe('[{"id":')
    expect(broken.texts.get(key)).toBe('[]')
    expect(mixed.texts.get(`${key}.unreadable`)).toBe(torn)
    expect(JSON.parse(mixed.texts.get(key)!)).toHaveLength(2)
  })

  test('lists that are as the app would write them are not written again', async () => {
    const storage = createMemoryStore({ 'quorvel.rosters.v1:anon': shelf(named('a')) })
    await start(storage)
    await vi.advanceTimersByTimeAsync(10)
    expect(storage.writes).toBe(0)
  })

  test('lists from before there were users go to the first one, with their active list', async () => {
    const storage = createMemoryStore({
      'quorvel.rosters.v1': shelf(named('a'), named('b')),
      'quorvel.activeRoster.v1': 'b',
    })
    expect((await start(storage)).state().active['11e']).toBe('b')
    await vi.advanceTimersByTimeAsync(0)
    expect([...storage.texts.keys()].sort()).toEqual([
      'quorvel.activeRoster.v1:anon',
      'quorvel.rosters.v1:anon',
    ])
  })

  const stored = () =>
    createMemoryStore({
      'quorvel.rosters.v1:ann': shelf(named('a'), named('b')),
      'quorvel.activeRoster.v1:ann': 'b',
      'quorvel.rosters.deleted.v1:ann': JSON.stringify([{ id: 'gone', at: '2026-02-01T00:00:00.000Z' }]),
    })

  test('a store that cannot be read once loses nothing, not even what is made meanwhile', async () => {
    const storage = stored()
    storage.fail = true
    const app = await start(storage, 'ann')
    expect([app.state().loaded, app.ids()]).toEqual([true, []])
    storage.fail = false
    const made = app.createRoster(newList)
    await vi.advanceTimersByTimeAsync(10)
    expect(app.ids()).toEqual(['a', 'b', made])

    const again = await start(storage, 'ann')
    expect(again.ids()).toEqual(['a', 'b', made])
    expect(again.state()).toMatchObject({ active: { '11e': 'b' }, pending: [{ id: 'gone' }] })
  })

  test('the player is told while the device refuses to give or to take the lists', async () => {
    const storage = stored()
    storage.fail = true
    const app = await start(storage, 'ann')
    expect(app.state().trouble).toBe('unread')
    storage.fail = false
    app.createRoster(newList)
    await vi.advanceTimersByTimeAsync(10)
    expect(app.state().trouble).toBeNull()
    storage.fail = true
    app.createRoster(newList)
    await vi.advanceTimersByTimeAsync(10)
    expect(app.state().trouble).toBe('unsaved')
    storage.fail = false
    await vi.advanceTimersByTimeAsync(6000)
    expect(app.state().trouble).toBeNull()
  })

  test('a store that could not be read is read again when the app comes back', async () => {
    const storage = stored()
    storage.fail = true
    const app = await start(storage, 'ann')
    storage.fail = false
    for (const come of foreground) come()
    await vi.advanceTimersByTimeAsync(0)
    expect(app.ids()).toEqual(['a', 'b'])
  })

  test('what a user did to lists that could not be read does not keep the next user from theirs', async () => {
    const storage = stored()
    storage.fail = true
    const app = await start(storage, 'bob')
    storage.fail = false
    app.store.follow('ann', 'ann')
    const made = app.createRoster(newList)
    await vi.advanceTimersByTimeAsync(10)
    expect([app.state().identity, app.ids()]).toEqual(['ann', ['a', 'b']])
    await app.open('bob')
    expect(app.ids()).toEqual([made])
  })

  test('while the store cannot be read, restarts lose neither the stored lists nor the new ones', async () => {
    const storage = stored()
    const { getMany } = storage
    storage.getMany = () => Promise.reject(new Error('unreadable'))
    const made: string[] = []
    for (let run = 0; run < 2; run++) {
      const app = await start(storage, 'ann')
      made.push(app.createRoster(newList))
      await vi.advanceTimersByTimeAsync(10)
    }
    storage.getMany = getMany
    expect((await start(storage, 'ann')).ids()).toEqual(['a', 'b', ...made].sort())
  })

  test('a list made before the stored ones are there stays', async () => {
    const storage = stored()
    const store = createListStore(storage, offline)
    stops.push(store.stop)
    store.follow('ann', null)
    const made = listOperations(store).createRoster(newList)
    await vi.advanceTimersByTimeAsync(10)
    expect(store.data.getState().rosters.map(({ id }) => id)).toEqual([made, 'a', 'b'])
  })
})

test('two windows of one browser write over each other’s lists only what both know', async () => {
  const storage = createMemoryStore({ 'quorvel.rosters.v1:anon': shelf(named('a'), named('b')) })
  const [first, second] = [await start(storage), await start(storage, 'anon', true)]
  const made = first.createRoster(newList)
  first.deleteRoster('b')
  second.renameRoster('a', 'renamed')
  await vi.advanceTimersByTimeAsync(10)
  expect([first.ids(), first.getRoster('a')?.name]).toEqual([['a', made], 'renamed'])
  expect((await start(storage)).ids()).toEqual(['a', made])
})

test('a window that opens while another one is saving a list does not write over it', async () => {
  const storage = createMemoryStore({ 'quorvel.rosters.v1:anon': shelf(named('a')) })
  const first = await start(storage)
  const made = first.createRoster(newList)
  const second = await start(storage, 'anon', true)
  await vi.advanceTimersByTimeAsync(10)
  second.renameRoster('a', 'renamed')
  await vi.advanceTimersByTimeAsync(10)
  expect((await start(storage)).ids()).toEqual(['a', made])
})

test('a list that a sync takes away in one window is not deleted anew, and later, by the others', async () => {
  const storage = createMemoryStore({ 'quorvel.rosters.v1:ann': shelf(named('a')) })
  const first = await start(storage, 'ann')
  const tombstone = { id: 'a', data: {}, updated_at: '2026-02-01T00:00:00.000Z', deleted: true }
  const synced = { ...offline, pullRosters: async () => [tombstone] }
  const second = await start(storage, 'ann', true, synced)
  expect([second.ids(), first.ids(), first.state().pending]).toEqual([[], ['a'], []])
})

describe('lists made signed out', () => {
  /** After every write of the store, each list has to be somewhere: the app may be killed right then. */
  function watched(texts: Record<string, string>, ids: string[]) {
    const storage = createMemoryStore(texts)
    const { setMany } = storage
    storage.setMany = async (entries) => {
      await setMany(entries)
      const all = [...storage.texts.values()].join()
      for (const id of ids) expect(all).toContain(`"id":"${id}"`)
    }
    return storage
  }

  test('an account without lists takes them in, with an edit of the last moment', async () => {
    const texts = {
      'quorvel.rosters.v1:anon': shelf(named('a'), named('b'), named('c')),
      'quorvel.activeRoster.v1:anon': 'c',
    }
    const storage = watched(texts, ['a', 'b', 'c'])
    const app = await start(storage)
    app.renameRoster('a', 'renamed')
    await app.open('ann')
    expect(app.state()).toMatchObject({ identity: 'ann', adopted: 3, active: { '11e': 'c' } })
    expect(app.getRoster('a')?.name).toBe('renamed')
    await vi.advanceTimersByTimeAsync(0)
    expect([...storage.texts.keys()].sort()).toEqual([
      'quorvel.activeRoster.v1:ann',
      'quorvel.rosters.v1:ann',
    ])
  })

  test('an edit made while they are being read for the account comes along', async () => {
    const storage = createMemoryStore({ 'quorvel.rosters.v1:anon': shelf(named('a')) })
    const app = await start(storage)
    const { getMany } = storage
    storage.getMany = async (keys) => {
      const texts = await getMany(keys)
      storage.getMany = getMany
      app.renameRoster('a', 'renamed')
      return texts
    }
    await app.open('ann')
    await vi.advanceTimersByTimeAsync(10)
    expect([app.state().identity, app.getRoster('a')?.name]).toEqual(['ann', 'renamed'])
  })

  test('those made while the store could not be read come along too', async () => {
    const storage = createMemoryStore({ 'quorvel.rosters.v1:anon': shelf(named('a')) })
    storage.fail = true
    const app = await start(storage)
    const made = app.createRoster(newList)
    await vi.advanceTimersByTimeAsync(10)
    storage.fail = false
    await app.open('ann')
    expect(app.ids()).toEqual(['a', made])
  })

  test('of a list that the account holds already, the newer version stays', async () => {
    const newer = { updatedAt: '2026-02-01T00:00:00.000Z' }
    const storage = createMemoryStore({
      'quorvel.rosters.v1:anon': shelf(
        named('a', { ...newer, name: 'newer' }),
        named('b', { name: 'older' }),
      ),
      'quorvel.rosters.v1:ann': shelf(named('a'), named('b', newer)),
    })
    const app = await start(storage, 'ann')
    app.adoptAnonRosters()
    await vi.advanceTimersByTimeAsync(10)
    expect(app.state().rosters.map(({ name }) => name)).toEqual(['newer', 'b'])
  })

  test.each([
    ['yes', true, ['a', 'b', 'own'], []],
    ['no', false, ['own'], ['a', 'b']],
  ])('an account with lists is asked, and takes the answer: %s', async (_, yes, inAccount, signedOut) => {
    const texts = {
      'quorvel.rosters.v1:anon': shelf(named('a'), named('b')),
      'quorvel.rosters.v1:ann': shelf(named('own')),
    }
    const storage = watched(texts, ['a', 'b', 'own'])
    const app = await start(storage, 'ann')
    expect(app.state().offer).toEqual({ count: 2, names: ['a', 'b'] })
    if (yes) app.adoptAnonRosters()
    else app.declineAnonRosters()
    await vi.advanceTimersByTimeAsync(10)
    const again = await start(storage, 'ann')
    expect([again.ids(), again.state().offer]).toEqual([inAccount, null])
    expect((await start(storage)).ids()).toEqual(signedOut)
  })
})

describe('changes', () => {
  const held: Partial<Roster> = { locked: true, submittedTo: [{ eventId: 'e', event: 'Open' }] }
  const now = '2026-03-01T10:00:00.000Z'
  let refusals: EditRefusal[]
  let app: Awaited<ReturnType<typeof start>>

  async function startWith(...lists: Roster[]) {
    app = await start(createMemoryStore({ 'quorvel.rosters.v1:anon': shelf(...lists) }))
  }
  beforeEach(() => {
    refusals = []
    stops.push(onEditRefused((refusal) => refusals.push(refusal)))
  })

  test.each<[string, Partial<Roster>, string | undefined]>([
    ['free', {}, undefined],
    ['locked', { locked: true }, 'locked'],
    ['held by an event', held, 'submitted'],
    ['a mustered army', { locked: true, crusadeArmyOf: 'c' }, 'locked'],
  ])('a list that is %s is renamed, undone and deleted only as its holds allow', async (_, more, reason) => {
    await startWith(named('a', more))
    expect(app.renameRoster('a', 'x')).toBe(!reason)
    expect(app.undoRoster('a')).toBe(!reason)
    expect(refusals.map((refusal) => refusal.reason)).toEqual(reason ? [reason, reason] : [])
    expect(app.deleteRoster('a')).toBe(!reason)
    expect(app.ids()).toEqual(reason ? ['a'] : [])
  })

  test('a mustered army is still made ready for battle', async () => {
    await startWith(named('a', { locked: true, crusadeArmyOf: 'c' }))
    expect(app.setDisposition('a', 'Take and Hold')).toBe(true)
    expect(app.setBattleReady('a', false)).toBe(true)
  })

  test('the unlock of an old refusal does not free a list that an event has taken since', async () => {
    await startWith(named('a', { locked: true }), named('b', { locked: true }))
    app.renameRoster('a', 'x')
    app.renameRoster('b', 'x')
    const registration = { eventId: 'e', event: 'Open', locked: true, armyName: 'a', factionId: null }
    app.syncSubmissions([registration])
    for (const { unlock } of [...refusals]) unlock?.()
    expect(refusals.map(({ reason }) => reason)).toEqual(['locked', 'locked', 'submitted'])
    expect([app.getRoster('a')?.locked, app.getRoster('b')?.locked]).toEqual([true, undefined])
    expect(app.getRoster('b')).toMatchObject({ updatedAt: now, editedAt: '2026-01-01T00:00:00.000Z' })
  })

  test('a change is later than the version it changes, even where the clock is behind', async () => {
    const ahead = '2026-03-01T12:00:00.000Z'
    await startWith(named('a', { updatedAt: ahead }))
    const times = [ahead]
    const registration = { eventId: 'e', event: 'Open', locked: true, armyName: 'x', factionId: null }
    for (const change of [
      () => app.renameRoster('a', 'x'),
      () => app.setRosterFolder('a', 'x'),
      () => app.syncSubmissions([registration]),
      () => app.syncSubmissions([]),
      () => app.undoRoster('a') || app.renameRoster('a', 'y'),
    ]) {
      change()
      times.push(app.getRoster('a')!.updatedAt)
    }
    expect(times).toEqual([...new Set(times)].sort())
  })

  test('the settled disposition is no edit: it has no step of its own and leaves those before it', async () => {
    await startWith(named('a'))
    app.renameRoster('a', 'x')
    const { updatedAt } = app.getRoster('a')!
    app.settleDisposition('a', { disposition: 'Take and Hold', dispositionAuto: true })
    expect(app.getRoster('a')).toMatchObject({ disposition: 'Take and Hold', updatedAt })
    expect([app.undoRoster('a'), app.getRoster('a')?.name, app.canUndoRoster('a')]).toEqual([
      true,
      'a',
      false,
    ])
  })

  test('a Crusade change cannot be undone by the edits around it', async () => {
    await startWith(named('a'))
    app.renameRoster('a', 'x')
    app.updateCrusade('a', (roster) => ({ ...roster, crusade: { points: 5 } }))
    app.renameRoster('a', 'y')
    expect([app.undoRoster('a'), app.undoRoster('a')]).toEqual([true, false])
    expect(app.getRoster('a')).toMatchObject({ name: 'x', crusade: { points: 5 } })
  })

  test('a new list takes the seat only where the user wants it or it is empty', async () => {
    await startWith(named('a'))
    stops.push(() => setNewListsBecomeActive(true))
    setNewListsBecomeActive(false)
    const first = app.createRoster(newList)
    app.createRoster(newList)
    expect(app.state().active['11e']).toBe(first)
    app.deleteRoster(first)
    expect(app.state().active['11e']).toBeNull()
    setNewListsBecomeActive(true)
    const tenth = app.createRoster({ ...newList, edition: '10e' })
    expect(app.state().active).toEqual({ '11e': null, '10e': tenth })
  })

  test('two lists are never kept under one id, and copies are named apart', async () => {
    await startWith(named('a'))
    const second = app.importRoster(named('a', { name: 'other' }))
    expect([second === 'a', app.ids().length]).toEqual([false, 2])
    const copies = [app.duplicateRoster('a')!, app.duplicateRoster('a')!]
    expect(copies.map((id) => app.getRoster(id)?.name)).toEqual(['a (copy)', 'a (copy 2)'])
  })

  test.each([
    ['kotc', { gameType: 'kotc' }, { gameType: 'kotc', pointsLimit: 600 }],
    [
      'an unknown box',
      { gameType: 'combat-patrol', patrolId: '?' },
      { gameType: undefined, pointsLimit: 500 },
    ],
  ] as const)('a new list of %s', async (_, fields, expected) => {
    await startWith()
    const roster = app.getRoster(app.createRoster({ ...newList, ...fields }))
    expect(roster).toMatchObject({ units: [], detachmentNames: [], createdAt: now })
    expect({ gameType: roster?.gameType, pointsLimit: roster?.pointsLimit }).toEqual(expected)
  })

  test('other stores hear of lists and units that go', async () => {
    await startWith(list([entry('u')], { id: 'a' }))
    const events: RosterEvent[] = []
    stops.push(
      onRosterEvent(() => {
        throw new Error('a listener fails')
      }),
      onRosterEvent((event) => events.push(event)),
    )
    app.removeUnit('a', 'u')
    app.setRosterLocked('a', true)
    app.removeUnit('a', 'u')
    app.setRosterLocked('a', false)
    app.deleteRoster('a')
    expect(events).toMatchObject([
      { type: 'unit-removed', roster: { units: [{ uid: 'u' }] }, unit: { uid: 'u' } },
      { type: 'deleted', roster: { id: 'a', units: [] } },
    ])
  })
})
