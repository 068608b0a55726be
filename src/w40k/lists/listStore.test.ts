/*
 * Runs the list store on an in-memory text store with a fake clock, and checks what gets stored,
 * which changes are allowed or undone, and which times they stamp. `start` builds a store, lets it
 * load the lists of one identity and adds the list operations, so that a test makes changes
 * through the operations and then reads the state back. Only the merge test skips the store and
 * calls `mergeItems` itself. Cleanup functions collect in the shared `stops`, which is emptied
 * after each test, so a test that adds a listener or changes a shared setting must push its own
 * cleanup there.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { newListsBecomeActive } from '@/lists/newListsActive'
import { type EditRefusal, onEditRefused } from '@/lists/refusals'
import { createMemoryStore, type MemoryStore } from '@/platform/testing/memoryStore'
import { mergeItems } from '@/sync/merge'
import type { PulledRow } from '@/sync/records'
import { offlineCloud } from '@/sync/testing/cloud'
import { onRosterEvent, type RosterEvent } from './events'
import { createListStore } from './listStore'
import { createListOperations } from './operations'
import type { Roster } from './records'
import { LIST_ITEM_KIND } from './savedLists'
import { crusadeCard, crusadeForce, entry, list } from './testing'

// Vitest moves these mocks above the imports, so the store already loads with an empty backend and
// with activity and window events that never fire. The subscriptions still return a function to
// unsubscribe with.
vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))
vi.mock('@/platform/windows', () => ({ tellOtherWindows() {}, onOtherWindow: () => () => {} }))

/**
 * The id doubles as the name, so a failed expectation shows which list is meant. `more` comes last
 * and can override both.
 */
const named = (id: string, more: Partial<Roster> = {}) => list([], { id, name: id, ...more })
const shelf = (...lists: unknown[]) => JSON.stringify(lists)
const newList = {
  name: 'new',
  edition: '11e',
  factionId: 'orks',
  factionName: 'Orks',
  pointsLimit: 500,
} as const

/**
 * Filled by `start` and by the tests themselves, and run by `afterEach`.
 */
const stops: (() => void)[] = []

/**
 * The identity 'anon' is followed with null as the second argument, any other with its own name.
 * Advancing the clock by zero lets the waiting promises and zero-length timers run, so the lists
 * are in the state before a test touches them.
 */
async function start(storage: MemoryStore, identity = 'anon', cloud = offlineCloud) {
  const store = createListStore(storage, cloud)
  stops.push(store.stop)
  store.follow(identity, identity === 'anon' ? null : identity)
  await vi.advanceTimersByTimeAsync(0)
  // Sorted, so that expectations don't depend on the order in which the store keeps its lists.
  const ids = () =>
    store.data
      .getState()
      .items.map(({ id }) => id)
      .sort()
  return { ids, state: store.data.getState, ...createListOperations(store) }
}

beforeEach(() => {
  // Tests compare stamps with this exact time, which stands still unless a test advances the
  // timers.
  vi.useFakeTimers({ now: new Date('2026-03-01T10:00:00.000Z') })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  // `splice(0)` empties the array while handing over its contents, so no cleanup runs again after
  // the next test. The stores stop while the timers are still fake.
  for (const stop of stops.splice(0)) stop()
  vi.useRealTimers()
})

// Each stored key must show up in the state: 'gone' as a pending deletion, 'late' among the lists,
// and only 'd' in the offer, because 'c' is in the list of those already asked about.
test('lists are stored under the keys that every version of the app reads', async () => {
  const texts = {
    'quorvel.rosters.v1:ann': shelf(named('a'), named('b')),
    'quorvel.activeRoster.v1:ann': 'b',
    'quorvel.activeRoster.v1:ann@10e': 'a',
    'quorvel.rosters.deleted.v1:ann': JSON.stringify([{ id: 'gone', at: '2026-02-01T00:00:00.000Z' }]),
    'quorvel.rosters.v1:anon': shelf(named('c'), named('d')),
    'quorvel.anonAdoptAsked.v1:ann': '["c"]',
    'quorvel.rosters.late.v1.x-1:ann': shelf(named('late')),
  }
  const storage = createMemoryStore(texts)
  const app = await start(storage, 'ann')
  expect(app.ids()).toEqual(['a', 'b', 'late'])
  expect(app.state()).toMatchObject({
    extras: { '11e': 'b', '10e': 'a' },
    pending: [{ id: 'gone' }],
    offer: { names: ['d'] },
  })
  await vi.advanceTimersByTimeAsync(0)
  // The key of the late list is left out of the expected ones: its list has joined the others, so
  // its own key must be gone. The remaining keys must still be there, with none added.
  const { 'quorvel.rosters.late.v1.x-1:ann': _, ...kept } = texts
  expect([...storage.texts.keys()].sort()).toEqual(Object.keys(kept).sort())
})

// Keys without an identity at the end must be replaced by the same keys ending in ':anon', not
// kept beside them.
test('lists stored before the app had accounts go to the first user, as does the choice of the active list', async () => {
  const storage = createMemoryStore({
    'quorvel.rosters.v1': shelf(named('a'), named('b')),
    'quorvel.activeRoster.v1': 'b',
  })
  expect((await start(storage)).state().extras['11e']).toBe('b')
  await vi.advanceTimersByTimeAsync(0)
  expect([...storage.texts.keys()].sort()).toEqual([
    'quorvel.activeRoster.v1:anon',
    'quorvel.rosters.v1:anon',
  ])
})

test('undo doesn’t go back past a change from another device', async () => {
  const texts = { 'quorvel.rosters.v1:ann': shelf(named('a')) }
  const theirs = named('a', { name: 'theirs', updatedAt: '2026-03-02T00:00:00.000Z' })
  // `arrive` does nothing until the store pulls. From then on it resolves that pull, so the test
  // decides when the other device's rows come in.
  let arrive = (_: PulledRow[]) => {}
  const pull = () => new Promise<PulledRow[]>((resolve) => (arrive = resolve))
  const app = await start(createMemoryStore(texts), 'ann', { ...offlineCloud, pull })
  app.renameRoster('a', 'mine')
  // The row is dated a day after the fake clock, so it wins over 'mine' and the store forgets the
  // undo history. 'mine again' is then the only step: the first undo returns to 'theirs' and the
  // second finds nothing.
  arrive([{ id: 'a', data: theirs, updated_at: theirs.updatedAt, deleted: false }])
  await vi.advanceTimersByTimeAsync(0)
  app.renameRoster('a', 'mine again')
  expect([app.undoRoster('a'), app.undoRoster('a'), app.getRoster('a')?.name]).toEqual([
    true,
    false,
    'theirs',
  ])
})

// The deletion is 30 minutes later than the list's last edit, but the list is locked and stays.
// Its new `updatedAt` must be later than the deletion's time, or the deletion would win again,
// while `editedAt` still says 10:00.
test('a locked list that survives a deletion from another device is sent again, and keeps the time of its last edit', () => {
  const mine = list([], { locked: true, updatedAt: '2026-03-01T10:00:00.000Z' })
  const row = { id: 'l', data: {}, updated_at: '2026-03-01T10:30:00.000Z', deleted: true }
  const here = { items: [mine], pending: [] }
  const [kept] = mergeItems(LIST_ITEM_KIND, here, [row])
  expect(kept).toMatchObject({ locked: true, editedAt: mine.updatedAt })
  expect(kept!.updatedAt > row.updated_at).toBe(true)
  // Here the deletion names in `from` the very version that this device holds, so even the locked
  // list goes.
  expect(mergeItems(LIST_ITEM_KIND, here, [{ ...row, data: { from: mine.updatedAt } }])).toEqual([])
})

describe('changing lists', () => {
  // Both locked and submitted. The expected reason is 'submitted', so that one has to take
  // precedence over the lock.
  const held: Partial<Roster> = { locked: true, submittedTo: [{ eventId: 'e', event: 'Open' }] }
  const now = '2026-03-01T10:00:00.000Z'
  let refusals: EditRefusal[]
  let app: Awaited<ReturnType<typeof start>>

  async function startWith(...lists: Roster[]) {
    app = await start(createMemoryStore({ 'quorvel.rosters.v1:anon': shelf(...lists) }))
  }
  // Runs after the outer `beforeEach`. The listener reads the variable `refusals` on each call, so
  // it fills the new array of the current test.
  beforeEach(() => {
    refusals = []
    stops.push(onEditRefused((refusal) => refusals.push(refusal)))
  })

  test.each<[string, Partial<Roster>, string | undefined]>([
    ['free', {}, undefined],
    ['locked', { locked: true }, 'locked'],
    ['held by an event', held, 'submitted'],
    ['a mustered army', { locked: true, crusadeArmyOf: 'c' }, 'locked'],
  ])(
    'a list that is %s can be renamed, undone and deleted only if nothing holds it',
    async (_, more, reason) => {
      // A list that is held refuses both the rename and the undo, which makes two refusals with
      // the same reason. They are checked before the deletion, so this test doesn't settle whether
      // a refused deletion is reported as well.
      await startWith(named('a', more))
      expect(app.renameRoster('a', 'x')).toBe(!reason)
      expect(app.undoRoster('a')).toBe(!reason)
      expect(refusals.map((refusal) => refusal.reason)).toEqual(reason ? [reason, reason] : [])
      expect(app.deleteRoster('a')).toBe(!reason)
      expect(app.ids()).toEqual(reason ? ['a'] : [])
    },
  )

  // The same kind of list refuses a rename in the test above. These two settings are exempt from
  // its lock.
  test('the disposition and Battle Ready of a mustered army can still be changed', async () => {
    await startWith(named('a', { locked: true, crusadeArmyOf: 'c' }))
    expect(app.setDisposition('a', 'Take and Hold')).toBe(true)
    expect(app.setBattleReady('a', false)).toBe(true)
  })

  test('“Unlock” in an earlier message doesn’t unlock a list that has been submitted to an event since then', async () => {
    await startWith(named('a', { locked: true }), named('b', { locked: true }))
    app.renameRoster('a', 'x')
    app.renameRoster('b', 'x')
    const registration = { eventId: 'e', event: 'Open', locked: true, armyName: 'a', factionId: null }
    // The registration matches list 'a' by its army name. 'b' stays merely locked, so its old
    // message may still unlock it.
    app.syncSubmissions([registration])
    // Loops over a copy, because unlocking 'a' is refused and adds a third refusal to the array
    // during the loop.
    for (const { unlock } of [...refusals]) unlock?.()
    expect(refusals.map(({ reason }) => reason)).toEqual(['locked', 'locked', 'submitted'])
    expect([app.getRoster('a')?.locked, app.getRoster('b')?.locked]).toEqual([true, undefined])
    // Unlocking gives the list a new `updatedAt`, but `editedAt` keeps the time of the last real
    // edit.
    expect(app.getRoster('b')).toMatchObject({ updatedAt: now, editedAt: '2026-01-01T00:00:00.000Z' })
  })

  test('a change gets a later time than the version it changes, even if the clock is slow', async () => {
    // Two hours ahead of the fake clock, so a stamp taken straight from the clock would be earlier
    // than the version it replaces.
    const ahead = '2026-03-01T12:00:00.000Z'
    await startWith(named('a', { updatedAt: ahead }))
    const times = [ahead]
    const registration = { eventId: 'e', event: 'Open', locked: true, armyName: 'x', factionId: null }
    // The order matters. The first rename gives the list the name that the registration looks for,
    // and the empty sync releases the list again, since an undo would be refused while it is
    // submitted.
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
    // The set drops repeated times and the sort puts them in order, so the six times match only if
    // each is later than the one before. ISO times in the same format sort correctly as text.
    expect(times).toEqual([...new Set(times)].sort())
  })

  test('a disposition derived from the detachments is not an edit: undo skips it and still reaches earlier edits', async () => {
    await startWith(named('a'))
    app.renameRoster('a', 'x')
    const { updatedAt } = app.getRoster('a')!
    // Changes the list but neither its `updatedAt` nor its history, so the single undo below goes
    // straight back to the name 'a'.
    app.settleDisposition('a', { disposition: 'Take and Hold', dispositionAuto: true })
    expect(app.getRoster('a')).toMatchObject({ disposition: 'Take and Hold', updatedAt })
    expect([app.undoRoster('a'), app.getRoster('a')?.name, app.canUndoRoster('a')]).toEqual([
      true,
      'a',
      false,
    ])
  })

  test('a mustered army takes over the Crusade cards and losses of its force, but not during a battle', async () => {
    const unit = (xp: number) => entry('u', { crusade: crusadeCard({ xp }) })
    // Other units of the mustered armies. Their force gets "new" and "bought" too, but without Crusade cards.
    const others = [
      entry('gone', { crusade: crusadeCard({ xp: 2 }) }),
      entry('new', { crusade: crusadeCard({ xp: 3 }) }),
      // Has no Crusade card in the force either, and must not get one.
      entry('bought'),
      entry('fell', { crusade: crusadeCard({ xp: 4 }) }),
    ]
    // The force's log says that 'fell' was removed, which is what takes it out of the armies.
    // 'gone' is missing from the force too, but without such an entry it stays.
    const log = [{ id: 'l', at: '2026-03-01', kind: 'removed', uid: 'fell' } as const]
    const army = (id: string) => list([unit(1), ...others], { id, locked: true, crusadeArmyOf: 'f' })
    await startWith(list([unit(1)], { id: 'f', crusade: crusadeForce({ log }) }), army('a'), army('b'))
    app.updateCrusade('f', (force) => ({ ...force, units: [unit(7), entry('new'), entry('bought')] }))
    const before = app.getRoster('a')!
    const seen = () => ['a', 'b'].map((id) => app.getRoster(id)!.units.map(({ crusade }) => crusade?.xp))
    // The argument is the army in battle, so only 'a' is settled. Its 'u' goes from 1 to the
    // force's 7, 'gone' keeps 2, 'new' drops from 3 to 0 as the force has no card for it, 'bought'
    // stays without a card, and 'fell' disappears. 'b' keeps all five units as they were.
    app.settleCrusadeCards('b')
    expect(seen()).toEqual([
      [7, 2, 0, undefined],
      [1, 2, 3, undefined, 4],
    ])
    // With no battle going on, 'b' catches up and ends with the same cards as 'a'.
    app.settleCrusadeCards(null)
    expect(seen()[1]).toEqual([7, 2, 0, undefined])
    expect(app.getRoster('a')?.updatedAt).toBe(before.updatedAt)
  })

  test('a force’s tally follows the battle log without counting as an edit, which could replace another device’s edit', async () => {
    const settled = { id: 's', at: '2026-03-01', kind: 'battle', battleId: 'b', result: 'loss' } as const
    await startWith(list([], { id: 'f', crusade: crusadeForce({ losses: 1, log: [settled] }) }))
    const before = app.getRoster('f')!
    // The log holds a loss, but the battle now counts as a win, so the tally moves from 0 wins and
    // 1 loss to 1 and 0.
    app.settleCrusadeResults('f', () => 'win')
    expect(app.getRoster('f')).toMatchObject({
      crusade: { wins: 1, losses: 0 },
      updatedAt: before.updatedAt,
    })
  })

  test('undoing the edits around a Crusade change never takes back the change itself', async () => {
    await startWith(named('a'))
    app.renameRoster('a', 'x')
    app.updateCrusade('a', (roster) => ({ ...roster, crusade: crusadeForce({ rp: 3 }) }))
    app.renameRoster('a', 'y')
    // The first undo turns 'y' back into 'x'. The second would have to cross the Crusade change to
    // reach 'a', so it returns false.
    expect([app.undoRoster('a'), app.undoRoster('a')]).toEqual([true, false])
    expect(app.getRoster('a')).toMatchObject({ name: 'x', crusade: { rp: 3 } })
  })

  test('a new list becomes active only if the player wants that or if no list is active', async () => {
    await startWith(named('a'))
    // The setting is shared by all tests in this file, so it is put back even if an expectation
    // fails.
    stops.push(() => newListsBecomeActive.set(true))
    newListsBecomeActive.set(false)
    const first = app.createRoster(newList)
    app.createRoster(newList)
    expect(app.state().extras['11e']).toBe(first)
    app.deleteRoster(first)
    // Deleting the active list leaves its edition without one. The other lists don't move up.
    expect(app.state().extras['11e']).toBeNull()
    newListsBecomeActive.set(true)
    // Each edition has its own active list, so the new 10e list doesn't fill the empty place of
    // 11e.
    const tenth = app.createRoster({ ...newList, edition: '10e' })
    expect(app.state().extras).toEqual({ '11e': null, '10e': tenth })
  })

  test('two lists never share an id, and copies get different names', async () => {
    await startWith(named('a'))
    // The imported list brings an id that is already taken. It must get another one rather than
    // replace the list that has it.
    const second = app.importRoster(named('a', { name: 'other' }))
    expect([second === 'a', app.ids().length]).toEqual([false, 2])
    const copies = [app.duplicateRoster('a')!, app.duplicateRoster('a')!]
    expect(copies.map((id) => app.getRoster(id)?.name)).toEqual(['a (copy)', 'a (copy 2)'])
  })

  test.each([
    ['King of the Colosseum', { gameType: 'kotc' }, { gameType: 'kotc', pointsLimit: 600 }],
    [
      'an unknown Combat Patrol',
      { gameType: 'combat-patrol', patrolId: '?' },
      { gameType: undefined, pointsLimit: 500 },
    ],
  ] as const)('a new list for %s gets the right game type and points limit', async (_, fields, expected) => {
    // `newList` asks for 500 points. King of the Colosseum overrides that with 600, while the
    // unknown patrol loses its game type and keeps the 500.
    await startWith()
    const roster = app.getRoster(app.createRoster({ ...newList, ...fields }))
    expect(roster).toMatchObject({ units: [], detachmentNames: [], createdAt: now })
    expect({ gameType: roster?.gameType, pointsLimit: roster?.pointsLimit }).toEqual(expected)
  })

  test('other stores are told when units are removed or rebuilt and when lists are deleted', async () => {
    await startWith(list([entry('u')], { id: 'a' }))
    const events: RosterEvent[] = []
    // The first listener throws on each event. The second must still hear of them, and the changes
    // must still go through.
    stops.push(
      onRosterEvent(() => {
        throw new Error('a listener fails')
      }),
      onRosterEvent((event) => events.push(event)),
    )
    // A nickname alone must cause no event; a new `unitId` counts as a rebuilt unit.
    app.updateUnit('a', 'u', { nickname: 'Reds' })
    app.updateUnit('a', 'u', { unitId: 'rebuilt' })
    app.removeUnit('a', 'u')
    app.setRosterLocked('a', true)
    // Refused because the list is locked, so it must not announce a removal.
    app.removeUnit('a', 'u')
    app.setRosterLocked('a', false)
    app.deleteRoster('a')
    // Arrays must match in length too, so exactly three events are allowed. The removal event
    // carries the list as it was before, with the unit still in it.
    expect(events).toMatchObject([
      { type: 'unit-rebuilt', roster: { id: 'a' }, from: { uid: 'u' }, to: { uid: 'u', unitId: 'rebuilt' } },
      { type: 'unit-removed', roster: { units: [{ uid: 'u' }] }, unit: { uid: 'u' } },
      { type: 'deleted', roster: { id: 'a', units: [] } },
    ])
  })
})
