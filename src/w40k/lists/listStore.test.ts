import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { newListsBecomeActive } from '@/lists/newListsActive'
import { type EditRefusal, onEditRefused } from '@/lists/refusals'
import { createMemoryStore, type MemoryStore } from '@/platform/testing/memoryStore'
import { mergeItems } from '@/sync/merge'
import type { PulledRow } from '@/sync/records'
import { offline } from '@/sync/testing/cloud'
import { onRosterEvent, type RosterEvent } from './events'
import { createListStore } from './listStore'
import { listOperations } from './operations'
import type { Roster } from './records'
import { LISTS } from './savedLists'
import { crusadeCard, crusadeForce, entry, list } from './testing'

vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))
vi.mock('@/platform/windows', () => ({ tellOtherWindows() {}, onOtherWindow: () => () => {} }))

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

async function start(storage: MemoryStore, identity = 'anon', cloud = offline) {
  const store = createListStore(storage, cloud)
  stops.push(store.stop)
  store.follow(identity, identity === 'anon' ? null : identity)
  await vi.advanceTimersByTimeAsync(0)
  const ids = () =>
    store.data
      .getState()
      .items.map(({ id }) => id)
      .sort()
  return { ids, state: store.data.getState, ...listOperations(store) }
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-01T10:00:00.000Z') })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  for (const stop of stops.splice(0)) stop()
  vi.useRealTimers()
})

test('lists lie where every version of the app looks for them', async () => {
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
  const { 'quorvel.rosters.late.v1.x-1:ann': _, ...kept } = texts
  expect([...storage.texts.keys()].sort()).toEqual(Object.keys(kept).sort())
})

test('lists from before there were users go to the first one, with their active list', async () => {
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

test('undo does not reach behind what another device has changed', async () => {
  const texts = { 'quorvel.rosters.v1:ann': shelf(named('a')) }
  const theirs = named('a', { name: 'theirs', updatedAt: '2026-03-02T00:00:00.000Z' })
  let arrive = (_: PulledRow[]) => {}
  const pull = () => new Promise<PulledRow[]>((resolve) => (arrive = resolve))
  const app = await start(createMemoryStore(texts), 'ann', { ...offline, pull })
  app.renameRoster('a', 'mine')
  arrive([{ id: 'a', data: theirs, updated_at: theirs.updatedAt, deleted: false }])
  await vi.advanceTimersByTimeAsync(0)
  app.renameRoster('a', 'mine again')
  expect([app.undoRoster('a'), app.undoRoster('a'), app.getRoster('a')?.name]).toEqual([
    true,
    false,
    'theirs',
  ])
})

test('a locked list that a deletion of old passes by is sent anew, with the time of its last edit', () => {
  const mine = list([], { locked: true, updatedAt: '2026-03-01T10:00:00.000Z' })
  const row = { id: 'l', data: {}, updated_at: '2026-03-01T10:30:00.000Z', deleted: true }
  const here = { items: [mine], pending: [] }
  const [kept] = mergeItems(LISTS, here, [row])
  expect(kept).toMatchObject({ locked: true, editedAt: mine.updatedAt })
  expect(kept!.updatedAt > row.updated_at).toBe(true)
  expect(mergeItems(LISTS, here, [{ ...row, data: { from: mine.updatedAt } }])).toEqual([])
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

  test('a mustered army has the cards and the losses of its force, but not in the middle of a battle', async () => {
    const unit = (xp: number) => entry('u', { crusade: crusadeCard({ xp }) })
    // What "new" has earned went with a version of the force that another device has replaced.
    const others = [
      entry('gone', { crusade: crusadeCard({ xp: 2 }) }),
      entry('new', { crusade: crusadeCard({ xp: 3 }) }),
      // Bought since the last battle: a card without a day would say that it fought in all.
      entry('bought'),
      entry('fell', { crusade: crusadeCard({ xp: 4 }) }),
    ]
    const log = [{ id: 'l', at: '2026-03-01', kind: 'removed', uid: 'fell' } as const]
    const army = (id: string) => list([unit(1), ...others], { id, locked: true, crusadeArmyOf: 'f' })
    await startWith(list([unit(1)], { id: 'f', crusade: crusadeForce({ log }) }), army('a'), army('b'))
    app.updateCrusade('f', (force) => ({ ...force, units: [unit(7), entry('new'), entry('bought')] }))
    const before = app.getRoster('a')!
    const seen = () => ['a', 'b'].map((id) => app.getRoster(id)!.units.map(({ crusade }) => crusade?.xp))
    app.settleCrusadeCards('b')
    expect(seen()).toEqual([
      [7, 2, 0, undefined],
      [1, 2, 3, undefined, 4],
    ])
    app.settleCrusadeCards(null)
    expect(seen()[1]).toEqual([7, 2, 0, undefined])
    expect(app.getRoster('a')?.updatedAt).toBe(before.updatedAt)
  })

  test('a tally follows the battle log on each device by itself: that is no edit, which could replace one of another device', async () => {
    const settled = { id: 's', at: '2026-03-01', kind: 'battle', battleId: 'b', result: 'loss' } as const
    await startWith(list([], { id: 'f', crusade: crusadeForce({ losses: 1, log: [settled] }) }))
    const before = app.getRoster('f')!
    app.settleCrusadeResults('f', () => 'win')
    expect(app.getRoster('f')).toMatchObject({
      crusade: { wins: 1, losses: 0 },
      updatedAt: before.updatedAt,
    })
  })

  test('a Crusade change cannot be undone by the edits around it', async () => {
    await startWith(named('a'))
    app.renameRoster('a', 'x')
    app.updateCrusade('a', (roster) => ({ ...roster, crusade: crusadeForce({ rp: 3 }) }))
    app.renameRoster('a', 'y')
    expect([app.undoRoster('a'), app.undoRoster('a')]).toEqual([true, false])
    expect(app.getRoster('a')).toMatchObject({ name: 'x', crusade: { rp: 3 } })
  })

  test('a new list takes the seat only where the user wants it or it is empty', async () => {
    await startWith(named('a'))
    stops.push(() => newListsBecomeActive.set(true))
    newListsBecomeActive.set(false)
    const first = app.createRoster(newList)
    app.createRoster(newList)
    expect(app.state().extras['11e']).toBe(first)
    app.deleteRoster(first)
    expect(app.state().extras['11e']).toBeNull()
    newListsBecomeActive.set(true)
    const tenth = app.createRoster({ ...newList, edition: '10e' })
    expect(app.state().extras).toEqual({ '11e': null, '10e': tenth })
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
    app.updateUnit('a', 'u', { nickname: 'Reds' })
    app.updateUnit('a', 'u', { unitId: 'rebuilt' })
    app.removeUnit('a', 'u')
    app.setRosterLocked('a', true)
    app.removeUnit('a', 'u')
    app.setRosterLocked('a', false)
    app.deleteRoster('a')
    expect(events).toMatchObject([
      { type: 'unit-rebuilt', roster: { id: 'a' }, from: { uid: 'u' }, to: { uid: 'u', unitId: 'rebuilt' } },
      { type: 'unit-removed', roster: { units: [{ uid: 'u' }] }, unit: { uid: 'u' } },
      { type: 'deleted', roster: { id: 'a', units: [] } },
    ])
  })
})
