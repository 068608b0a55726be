/*
 * Tests the stores of gangs and rosters with random moves on several apps that share an account.
 * Each move changes a store and updates the account's notes: wanted edits, the games and battles
 * in `played`, and games removed by mistake. After a course the apps come to rest, and what they
 * hold is compared with the notes. `movesWith` provides the moves for both kinds of items, and
 * rosters add two for games. The tests at the end replay rare conflicts with a faked clock, where
 * the order of edits, syncs and clock changes is what is tested.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { recordGame, removeGame } from '@/killteam/lists/games'
import type { KTBattle, KTRoster } from '@/killteam/lists/records'
import { testGame, testRoster, testBattle as withRoster } from '@/killteam/testing'
import type { NecroBattle, NecroGang } from '@/necromunda/lists/records'
import { testGang, testBattle as withGang } from '@/necromunda/testing'
import { type Courses, playRandomCourses } from '@/platform/testing/courses'
import {
  FIXED_RANDOM_SOURCE,
  moveOnRandomDevice,
  setUpTestAccount,
  sync,
  type TestAccount,
  type TestApp,
} from '@/sync/testing/devices'
import { type EditedAccount, editMovesOf, editNameOf, nextEdit, noEdits } from '@/sync/testing/edits'
import type { ShelfItem, SkirmishGameBattle, SkirmishGameState, SkirmishGameStore } from './skirmishGameStore'

interface Played<Shelf> extends EditedAccount<Shelf> {
  /** The ids of logged games and unfinished battles, each with the id of its roster or gang. */
  played: Map<string, string>
  /** Games that were removed as mistakes. */
  mistaken: Set<string>
  /** Items that have been deleted once. Deleting one again also deletes everything that was played with it. */
  deleted: Set<string>
}

/**
 * Makes new collections at each call. It is called in `begin`, so a course never starts with the
 * expectations of another one.
 */
const nothing = () => ({
  ...noEdits(),
  played: new Map<string, string>(),
  mistaken: new Set<string>(),
  deleted: new Set<string>(),
})

/**
 * Reads the clock at each call, so in the tests with a faked clock it gives the time last set by
 * `at`.
 */
const now = () => new Date().toISOString()

/** The original id of an item. Copies that keep conflicting versions have a longer one. */
const originOf = (id: string) => /^item-e\d+/.exec(id)![0]

/**
 * Puts the battle in use and the waiting ones into one list. The empty array makes `flatMap` leave
 * out a missing battle.
 */
const battlesIn = <B>({ view }: { view(): Pick<SkirmishGameState<unknown, B>, 'battle' | 'waiting'> }): B[] =>
  [view().battle, ...view().waiting].flatMap((battle) => battle ?? [])

/** Random moves for any game: editing items, and beginning and ending battles with them. */
function movesWith<T extends ShelfItem, B extends SkirmishGameBattle & { id: string }>(game: {
  make(id: string, name: string): T
  battle(item: T, id: string): B
  playedWith(battle: B): string
  /**
   * The ids of the games logged with an item. The moves for gangs leave this out, so only battles
   * are tracked for them.
   */
  games?(item: T): string[]
}): Courses<Played<SkirmishGameStore<T, B>>>['moves'] {
  type Shelf = SkirmishGameStore<T, B>
  const edits = editMovesOf<Shelf, Played<Shelf>>({
    items: (store) => store.view().items,
    add: (store, id, name) => store.add(game.make(id, name)),
    rename: (store, id, name) => store.edit(id, (item) => ({ ...item, name })),
    // Decides what may be lost with the item. A first deletion of "item-e5" gives up the battles
    // and games that this store shows for it. A second one gives up all entries of `played` that
    // belong to "item-e5", wherever they were made.
    remove(store, id, { played, mistaken, deleted }) {
      // Compares the full id, so a battle with a copy of the item is still expected after a first
      // deletion.
      const known = battlesIn(store).flatMap((battle) => (game.playedWith(battle) === id ? battle.id : []))
      // Has to be read before `remove`, while the store still has the item.
      known.push(...(game.games?.(store.get(id)!) ?? []))
      // Deleting the current entry while looping over a Map is allowed and skips no other entry.
      for (const [one, item] of played)
        if (known.includes(one) || (item === originOf(id) && deleted.has(item))) played.delete(one)
      // From now on, removed games may reappear: another device can restore the deleted roster in an older version.
      mistaken.clear()
      // Noted after the loop, which would otherwise treat a first deletion as a repeated one.
      deleted.add(originOf(id))
      store.remove(id)
    },
  })
  const begins = moveOnRandomDevice<Shelf, Played<Shelf>>(({ store }, table, chance) => {
    const { items, battle } = store.view()
    const item = chance.oneOf(items)
    // Nothing happens if a battle is in use. Replacing it would lose a battle that `played` still
    // expects.
    if (!item || battle) return
    const id = nextEdit(table)
    store.setBattle(game.battle(item, id))
    // Stores the original id, so that a battle begun with a copy is found again when the item is
    // deleted a second time.
    table.played.set(id, originOf(item.id))
    return `begins battle ${id} with ${item.name}`
  })
  const ends = moveOnRandomDevice<Shelf, Played<Shelf>>(({ store }, { played }) => {
    const { battle } = store.view()
    if (!battle) return
    store.setBattle(null)
    // Only the battle in use is given up; those that wait still have to be there at the end.
    played.delete(battle.id)
    return `ends battle ${battle.id}`
  })
  return [...edits, [2, begins], [2, ends]]
}

/**
 * Collects battles from all apps, since it is enough if one device still has a battle. An id may
 * occur more than once.
 */
const battleIdsIn = <T extends ShelfItem, B extends SkirmishGameBattle & { id: string }>({
  apps,
}: TestAccount<SkirmishGameStore<T, B>>) => apps.flatMap(({ store }) => battlesIn(store)).map(({ id }) => id)

type GangShelf = SkirmishGameStore<NecroGang, NecroBattle>
/**
 * The first function loads the modules and the second makes a store from them, so the test account
 * decides when each happens. Importing the modules at the top would load them too early for that.
 */
const gangs = await setUpTestAccount(
  async () => ({
    ...(await import('./skirmishGameStore')),
    ...(await import('@/necromunda/lists/savedGangs')),
  }),
  ({ createSkirmishGameStore, GANG_STORE_CONFIG }, storage, cloud): GangShelf =>
    createSkirmishGameStore(storage, GANG_STORE_CONFIG, cloud),
)

playRandomCourses<Played<GangShelf>>('no edit of a gang is lost, nor a battle that is played with it', {
  times: 50,
  length: 70,
  begin: async (chance) => ({ ...(await gangs.begin(chance)), ...nothing() }),
  moves: [
    ...gangs.moves,
    ...movesWith({
      make: (id, name) => testGang(id, { name, createdAt: now(), updatedAt: now() }),
      battle: (gang, id) => withGang(gang, { id, startedAt: now() }),
      playedWith: ({ gangId }) => gangId,
    }),
  ],
  async end(table) {
    const there = await gangs.rest(table, (store) => store.view().items)
    // Edits may be spread over several versions of a gang, so further items are allowed as long as
    // no wanted edit is missing.
    expect(there.map(editNameOf)).toEqual(expect.arrayContaining([...table.wanted]))
    // For gangs, `played` holds only battles, so the battles alone have to cover it.
    expect(battleIdsIn(table)).toEqual(expect.arrayContaining([...table.played.keys()]))
  },
  clear: gangs.clear,
})

type RosterShelf = SkirmishGameStore<KTRoster, KTBattle>
const rosters = await setUpTestAccount(
  async () => ({
    ...(await import('./skirmishGameStore')),
    ...(await import('@/killteam/lists/savedRosters')),
  }),
  ({ createSkirmishGameStore, ROSTER_STORE_CONFIG }, storage, cloud): RosterShelf =>
    createSkirmishGameStore(storage, ROSTER_STORE_CONFIG, cloud),
)
/**
 * A roster without `games` counts as one with an empty list.
 */
const gamesIn = ({ games = [] }: KTRoster) => games.map(({ id }) => id)

const logs = moveOnRandomDevice<RosterShelf, Played<RosterShelf>>(({ store }, table, chance) => {
  const roster = chance.oneOf(store.view().items)
  if (!roster) return
  const id = nextEdit(table)
  // The game is added to the roster that the store hands over, not to the one read above.
  store.editAside(roster.id, (before) => recordGame(before, testGame(id, { at: now() })))
  table.played.set(id, originOf(roster.id))
  return `logs game ${id} with ${roster.name}`
})

const takesOut = moveOnRandomDevice<RosterShelf, Played<RosterShelf>>(
  ({ store }, { played, mistaken }, chance) => {
    const roster = chance.oneOf(store.view().items)
    // Takes the first game of the roster, or none if there is no roster or it has no games.
    const [game] = roster ? gamesIn(roster) : []
    if (!roster || !game) return
    store.editAside(roster.id, (before) => removeGame(before, game))
    played.delete(game)
    // From here on, the game must be gone for good, unless a later deletion clears `mistaken`.
    mistaken.add(game)
    return `takes game ${game} out of ${roster.name}`
  },
)

playRandomCourses<Played<RosterShelf>>('no game of a roster is lost, nor a battle that is played with it', {
  times: 50,
  length: 70,
  begin: async (chance) => ({ ...(await rosters.begin(chance)), ...nothing() }),
  moves: [
    ...rosters.moves,
    [4, logs],
    [1, takesOut],
    ...movesWith({
      make: (id, name) => testRoster(id, { name, createdAt: now(), updatedAt: now() }),
      battle: ({ id: rosterId }, id) => withRoster(0, { id, rosterId, startedAt: now() }),
      playedWith: ({ rosterId }) => rosterId,
      games: gamesIn,
    }),
  ],
  async end(table) {
    const there = await rosters.rest(table, (store) => store.view().items)
    const games = there.flatMap(gamesIn)
    // `played` holds both games and battles, so both are put together before comparing.
    expect([...games, ...battleIdsIn(table)]).toEqual(expect.arrayContaining([...table.played.keys()]))
    // Guards against the opposite of a loss: joining two versions must not bring back a removed
    // game.
    expect(games.filter((id) => table.mistaken.has(id))).toEqual([])
    // A deleted roster may have come back in an earlier version, from a device that has logged a game with it.
    const former = there.map(editNameOf).filter((edit) => table.former.has(edit))
    // Once a roster has been deleted, this check no longer applies, so it covers only courses
    // without deletions.
    if (!table.deleted.size) expect(former).toEqual([])
  },
  clear: rosters.clear,
})

describe('cases that the random tests meet only once in thousands of runs', () => {
  const at = (clock: string) => vi.setSystemTime(new Date(`2026-03-01T${clock}:00.000Z`))
  beforeEach(() => {
    // Timers are faked before a test makes its stores, so that `advanceTimersByTimeAsync` also
    // runs the timers of these stores.
    vi.useFakeTimers()
    at('10:00')
    // Leave out the random part of edit times, as earlier versions of the app do. Devices with slow clocks can then
    // choose the same time.
    vi.spyOn(Math, 'random').mockReturnValue(0)
  })
  afterEach(() => void vi.useRealTimers())

  // The phone merges its game with "second" at 10:30, but the player chose "third" at 10:20. The
  // merge must not count as newer than that choice, and the game must survive as well.
  test('an edit is not overwritten by a later automatic merge on another device', async () => {
    const { apps } = await rosters.begin(FIXED_RANDOM_SOURCE)
    const [phone, tablet] = apps as [TestApp<RosterShelf>, TestApp<RosterShelf>]
    const rename = (name: string) => tablet.store.edit('i', (roster) => ({ ...roster, name }))
    phone.store.add(testRoster('i', { updatedAt: now() }))
    for (const app of [phone, tablet]) await sync(app)
    // Offline, so the account doesn't know of the game when the tablet renames the roster.
    phone.device.isOnline = false
    phone.store.editAside('i', (roster) => recordGame(roster, testGame('game')))
    at('10:10')
    rename('second')
    await sync(tablet)
    tablet.device.isOnline = false
    at('10:20')
    rename('third')
    at('10:30')
    // The phone goes first, so that its merge reaches the account before "third" does. Its second
    // turn lets it hear the result.
    for (const app of [phone, tablet, phone]) {
      app.device.isOnline = true
      await sync(app)
    }
    for (const { store } of [phone, tablet])
      expect(store.view().items).toMatchObject([{ name: 'third', games: [{ id: 'game' }] }])
    rosters.clear({ apps })
  })

  test('all versions of a gang are kept, even if two devices with slow clocks give their edits the same time', async () => {
    const { apps } = await gangs.begin(FIXED_RANDOM_SOURCE)
    const [first, second, ahead] = apps as [TestApp<GangShelf>, TestApp<GangShelf>, TestApp<GangShelf>]
    const rename = ({ store }: TestApp<GangShelf>, name: string) =>
      store.edit('i', (gang) => ({ ...gang, name }))
    // The gang was last edited at 11:00, but the clock shows 10:00. Both devices have to choose a
    // time after 11:00 without help from their clocks, and so can choose the same one.
    first.store.add(testGang('i', { updatedAt: '2026-03-01T11:00:00.000Z' }))
    for (const app of apps) await sync(app)
    rename(first, 'e2')
    rename(second, 'e3')
    // Now the clock is past the gang's time, so the third edit gets a later time than the other
    // two.
    at('11:10')
    rename(ahead, 'e4')
    // Two rounds are needed, as the first app can't hear in its first turn what the last one
    // sends.
    for (const app of [...apps, ...apps]) await sync(app)
    // The names are sorted because only the kept versions matter, not their order.
    for (const { store } of apps)
      expect(store.view().items.map(editNameOf).sort()).toEqual(['e2', 'e3', 'e4'])
    gangs.clear({ apps })
  })

  test('deleting a gang loses no edit made elsewhere, even if the device doesn’t know the account’s version yet', async () => {
    const { apps } = await gangs.begin(FIXED_RANDOM_SOURCE)
    const [phone, tablet] = apps as [TestApp<GangShelf>, TestApp<GangShelf>]
    const rename = ({ store }: TestApp<GangShelf>, name: string) =>
      store.edit('i', (gang) => ({ ...gang, name }))
    // The phone can send the gang but doesn't hear that the account has it.
    phone.device.hears = false
    phone.store.add(testGang('i', { createdAt: now(), updatedAt: now() }))
    await vi.advanceTimersByTimeAsync(2000)
    await sync(tablet)
    at('10:10')
    rename(tablet, 'e2')
    await sync(tablet)
    at('10:20')
    rename(phone, 'e3')
    // The phone deletes the gang and its own "e3" without having heard of "e2", so only "e2" may
    // remain.
    phone.store.remove('i')
    await vi.advanceTimersByTimeAsync(2000)
    phone.device.hears = true
    for (const app of [phone, tablet, phone]) await sync(app)
    for (const { store } of [phone, tablet]) expect(store.view().items.map(editNameOf)).toEqual(['e2'])
    gangs.clear({ apps })
  })

  test('a conflicting copy that was deleted elsewhere does not come back from the device that made the edit', async () => {
    const { apps, rows } = await gangs.begin(FIXED_RANDOM_SOURCE)
    const [phone, tablet] = apps as [TestApp<GangShelf>, TestApp<GangShelf>]
    const rename = ({ store }: TestApp<GangShelf>, name: string) =>
      store.edit('i', (gang) => ({ ...gang, name }))
    phone.store.add(testGang('i', { createdAt: now(), updatedAt: now() }))
    for (const app of [phone, tablet]) await sync(app)
    // The tablet's edit reaches the account, but the tablet doesn't learn what became of it.
    tablet.device.hears = false
    rename(tablet, 'e2')
    await vi.advanceTimersByTimeAsync(2000)
    at('10:10')
    rename(phone, 'e3')
    await sync(phone)
    // After the conflict the phone has two gangs: "i" with "e3" and a copy with another id that
    // keeps "e2". It deletes the copy.
    phone.store.remove(phone.store.view().items.find(({ id }) => id !== 'i')!.id)
    await vi.advanceTimersByTimeAsync(2000)
    tablet.device.hears = true
    await sync(tablet)
    // There are exactly two rows, the gang and its deleted copy. A third row, or a copy that isn't
    // deleted, would mean that the tablet had brought "e2" back.
    expect([...rows.values()].map(({ deleted }) => deleted)).toEqual([false, true])
    expect(tablet.store.view().items.map(editNameOf)).toEqual(['e3'])
    gangs.clear({ apps })
  })

  test('a roster that one window brings back, since a game was played with it, is not deleted by another window', async () => {
    const { apps } = await rosters.begin(FIXED_RANDOM_SOURCE)
    const [phone, , first, second] = apps as [
      TestApp<RosterShelf>,
      unknown,
      TestApp<RosterShelf>,
      TestApp<RosterShelf>,
    ]
    phone.store.add(testRoster('i', { updatedAt: now() }))
    for (const app of apps) await sync(app)
    first.device.isOnline = false
    at('10:10')
    phone.store.editAside('i', (roster) => recordGame(roster, testGame('game')))
    at('10:20')
    first.store.edit('i', (roster) => ({ ...roster, name: 'e2' }))
    // The window deletes the roster while offline, unaware of the game from 10:10. That game is
    // why the roster has to come back in all apps.
    first.store.remove('i')
    await vi.advanceTimersByTimeAsync(2000)
    first.device.isOnline = true
    for (const app of [first, second, ...apps]) await sync(app)
    // Only the game is compared, so the test leaves open which name the roster has.
    for (const { store } of apps) expect(store.view().items).toMatchObject([{ games: [{ id: 'game' }] }])
    rosters.clear({ apps })
  })

  test('a window that was frozen does not overwrite a game that was logged elsewhere in the meantime', async () => {
    const { apps } = await rosters.begin(FIXED_RANDOM_SOURCE)
    const [, tablet, first, second] = apps as [
      unknown,
      TestApp<RosterShelf>,
      TestApp<RosterShelf>,
      TestApp<RosterShelf>,
    ]
    // The second window sleeps through everything up to `thaw`, so what it knows is out of date
    // when it wakes.
    second.window!.isFrozen = true
    first.device.hears = false
    first.store.add(testRoster('i', { createdAt: now(), updatedAt: now() }))
    await vi.advanceTimersByTimeAsync(2000)
    await sync(tablet)
    at('10:10')
    tablet.store.editAside('i', (roster) => recordGame(roster, testGame('game')))
    await sync(tablet)
    at('10:20')
    first.store.edit('i', (roster) => ({ ...roster, name: 'e2' }))
    await vi.advanceTimersByTimeAsync(1000)
    first.device.hears = true
    // The second window wakes just when the first one hears from the account again, while the
    // rename and the tablet's game still have to be joined.
    second.window!.thaw()
    await vi.advanceTimersByTimeAsync(2000)
    for (const app of [tablet, first, second]) await sync(app)
    // Checked on the tablet, which gets the new name only through the account.
    expect(tablet.store.view().items).toMatchObject([{ name: 'e2', games: [{ id: 'game' }] }])
    rosters.clear({ apps })
  })

  test('a window that was frozen does not offer to add a gang that the account already has', async () => {
    const { apps } = await gangs.begin(FIXED_RANDOM_SOURCE)
    const [first, second] = apps.slice(2) as [TestApp<GangShelf>, TestApp<GangShelf>]
    // The gang is made while signed out. The first window then signs in and syncs, and the second
    // one is still frozen.
    first.device.identity = 'anon'
    for (const app of [first, second]) await sync(app)
    second.window!.isFrozen = true
    first.store.add(testGang('i', { updatedAt: now() }))
    await vi.advanceTimersByTimeAsync(1000)
    first.device.identity = 'ann'
    await sync(first)
    second.window!.thaw()
    await vi.advanceTimersByTimeAsync(1000)
    // The second window follows the account only after waking, when the gang is already there.
    second.store.follow('ann', 'ann')
    await vi.advanceTimersByTimeAsync(1000)
    // `toMatchObject` also compares the length of arrays, so a second copy of the gang would fail
    // here.
    expect(second.store.view()).toMatchObject({ items: [{ id: 'i' }], offer: null })
    gangs.clear({ apps })
  })

  test('a gang made while signed out is kept even if its window restarts before storing it, since another window stores it', async () => {
    const { apps } = await gangs.begin(FIXED_RANDOM_SOURCE)
    const [first, second] = apps.slice(2) as [TestApp<GangShelf>, TestApp<GangShelf>]
    const { device } = first
    device.identity = 'anon'
    for (const app of [first, second]) await sync(app)
    // The first window can't store the gang. It restarts after 2 ms, so only the other window can
    // have kept it.
    device.storage.fail = true
    first.store.add(testGang('i', { updatedAt: now() }))
    await vi.advanceTimersByTimeAsync(2)
    device.storage.fail = false
    first.open()
    await vi.advanceTimersByTimeAsync(1000)
    // The second window restarts as well, so it has to find the gang in what was stored and not in
    // its memory.
    second.open()
    await sync(second)
    expect(second.store.view().items).toMatchObject([{ id: 'i' }])
    gangs.clear({ apps })
  })

  test('two windows show the same version of a gang that two devices changed at the same time', async () => {
    const { apps } = await gangs.begin(FIXED_RANDOM_SOURCE)
    const [phone, , first, second] = apps as [
      TestApp<GangShelf>,
      unknown,
      TestApp<GangShelf>,
      TestApp<GangShelf>,
    ]
    // The time is ahead of the clock, so both edits below can get the same time, and the windows
    // need another way to agree.
    phone.store.add(testGang('i', { updatedAt: '2026-03-01T11:00:00.000Z' }))
    for (const app of apps) await sync(app)
    first.device.isOnline = false
    for (const [{ store }, name] of [
      [phone, 'e2'],
      [first, 'e3'],
    ] as const)
      store.edit('i', (gang) => ({ ...gang, name }))
    await vi.advanceTimersByTimeAsync(2000)
    first.device.isOnline = true
    for (const app of [first, second]) await sync(app)
    // Looks only under the id "i", where both windows must show the phone's edit. Whether "e3" is
    // kept in a copy isn't tested here.
    for (const { store } of [first, second]) expect(store.get('i')?.name).toBe('e2')
    gangs.clear({ apps })
  })
})
