/*
 * Plays random courses of edits, battles and games on several apps that share an account, and
 * checks that syncing loses nothing. Each move changes a store and notes in the `table` what has
 * to survive. When a course ends, the apps come to rest and their items and battles are compared
 * with these notes. `movesWith` builds the moves that gangs and rosters share; rosters add moves
 * that log games and take them out. The tests at the end replay single conflicts step by step with
 * a faked clock.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { recordGame, removeGame } from '@/killteam/lists/games'
import type { KTBattle, KTRoster } from '@/killteam/lists/records'
import { testGame, testRoster, testBattle as withRoster } from '@/killteam/testing'
import type { NecroBattle, NecroGang } from '@/necromunda/lists/records'
import { testGang, testBattle as withGang } from '@/necromunda/testing'
import { type Courses, playCourses } from '@/platform/testing/courses'
import { type App, accountWith, CALM, somewhere, sync } from '@/sync/testing/devices'
import { type Edited, editIn, editsOf, nextEdit, noEdits } from '@/sync/testing/edits'
import type { ShelfBattle, ShelfItem, ShelfState, SystemShelf } from './systemShelf'

/**
 * What a course expects, updated by the moves beside their changes to the stores. A move that
 * drops something on purpose has to take it out here too, or the final check reports it as lost.
 */
interface Played<Shelf> extends Edited<Shelf> {
  /** The battles that nobody has ended. */
  battles: Set<string>
  /** The ids of items that somebody has deleted. Who does so once more knows of their battles. */
  deleted: Set<string>
}

const times = () => ({ createdAt: new Date().toISOString(), updatedAt: new Date().toISOString() })

/**
 * The battle in use comes first, then the waiting ones. Without a battle in use, the empty array
 * makes `flatMap` leave nothing in its place.
 */
const battlesIn = <B>({ view }: { view(): Pick<ShelfState<unknown, B>, 'battle' | 'waiting'> }): B[] =>
  [view().battle, ...view().waiting].flatMap((battle) => battle ?? [])

/** What is done with any game's items: edits, and battles that are begun with them and ended. */
function movesWith<
  T extends ShelfItem,
  B extends ShelfBattle & { id: string },
  Table extends Played<SystemShelf<T, B>>,
>(game: {
  make(id: string, name: string): T
  battle(item: T, id: string): B
  playedWith(battle: B): string
  /**
   * Called before the item is removed, so that the table can give up what goes with it.
   */
  onDeleted?(item: T, table: Table): void
}): Courses<Table>['moves'] {
  type Shelf = SystemShelf<T, B>
  const edits = editsOf<Shelf, Table>({
    items: (store) => store.view().items,
    add: (store, id, name) => store.add(game.make(id, name)),
    rename: (store, id, name) => store.edit(id, (item) => ({ ...item, name })),
    remove(store, id, table) {
      // What is kept apart has a longer id.
      const [origin = id] = /^item-e\d+/.exec(id) ?? []
      // A first deletion gives up only the battles that this store shows, since other devices may
      // have some it hasn't heard of. From the second one on, those in the stores of all apps are
      // given up.
      const knowing = table.deleted.has(origin) ? table.apps.map((app) => app.store) : [store]
      for (const { view } of knowing) {
        const { items, battle, waiting } = view()
        for (const item of items) if (item.id.startsWith(origin)) game.onDeleted?.(item, table)
        for (const one of [battle, ...waiting])
          if (one && game.playedWith(one).startsWith(origin)) table.battles.delete(one.id)
      }
      // Noted only after the check above, or a first deletion would already count as a repeated
      // one.
      table.deleted.add(origin)
      store.remove(id)
    },
  })
  const begins = somewhere<Shelf, Table>(({ store }, table, chance) => {
    const { items, battle } = store.view()
    const item = chance.oneOf(items)
    // A battle in use is left alone, since replacing it would lose one that the table still
    // expects.
    if (!item || battle) return
    const id = nextEdit(table)
    store.setBattle(game.battle(item, id))
    table.battles.add(id)
    return `begins battle ${id} with ${editIn(item)}`
  })
  const ends = somewhere<Shelf, Table>(({ store }, { battles }) => {
    const { battle } = store.view()
    if (!battle) return
    store.setBattle(null)
    // Only the battle in use has ended. Those that wait are still expected.
    battles.delete(battle.id)
    return `ends battle ${battle.id}`
  })
  return [...edits, [2, begins], [2, ends]]
}

/**
 * A battle may be known to a single device, so the battles of all apps are put together. Surplus
 * ones are allowed: this check finds losses, not battles that should have ended.
 */
function expectBattles<T extends ShelfItem, B extends ShelfBattle & { id: string }>({
  apps,
  battles,
}: Played<SystemShelf<T, B>>) {
  const there = apps.flatMap(({ store }) => battlesIn(store)).map(({ id }) => id)
  expect(there, 'battles').toEqual(expect.arrayContaining([...battles]))
}

type GangShelf = SystemShelf<NecroGang, NecroBattle>
/**
 * The modules come from a function, so `accountWith` decides when they are loaded. An ordinary
 * import at the top would load them before it runs.
 */
const gangs = await accountWith(
  async () => ({ ...(await import('./systemShelf')), ...(await import('@/necromunda/lists/savedGangs')) }),
  ({ createSystemShelf, GANGS }, storage, cloud): GangShelf => createSystemShelf(storage, GANGS, cloud),
)

playCourses<Played<GangShelf>>('no edit of a gang is lost, nor a battle that is played with it', {
  times: 50,
  length: 70,
  // Each course gets new sets, so that no expectation is carried over from the one before.
  begin: async (chance) => ({
    ...(await gangs.begin(chance)),
    ...noEdits(),
    battles: new Set(),
    deleted: new Set(),
  }),
  moves: [
    ...gangs.moves,
    ...movesWith({
      make: (id, name) => testGang(id, { name, ...times() }),
      battle: (gang, id) => withGang(gang, { id, startedAt: times().createdAt }),
      playedWith: ({ gangId }) => gangId,
    }),
  ],
  async end(table) {
    const there = await gangs.rest(table, (store) => store.view().items)
    // Each wanted edit has to be in some item. Further items are fine, since conflicting versions
    // may be kept side by side.
    expect(there.map(editIn)).toEqual(expect.arrayContaining([...table.wanted]))
    expectBattles(table)
  },
  clear: gangs.clear,
})

type RosterShelf = SystemShelf<KTRoster, KTBattle>
const rosters = await accountWith(
  async () => ({ ...(await import('./systemShelf')), ...(await import('@/killteam/lists/savedRosters')) }),
  ({ createSystemShelf, ROSTERS }, storage, cloud): RosterShelf => createSystemShelf(storage, ROSTERS, cloud),
)

/** The games of rosters that nobody has taken out again, nor deleted with their roster. */
interface Logged extends Played<RosterShelf> {
  games: Set<string>
  /**
   * Games that were taken out, which must not be back at the end.
   */
  mistaken: Set<string>
}

const logs = somewhere<RosterShelf, Logged>(({ store }, table, chance) => {
  const roster = chance.oneOf(store.view().items)
  if (!roster) return
  const id = nextEdit(table)
  store.editAside(roster.id, (before) => recordGame(before, testGame(id, { at: times().createdAt })))
  table.games.add(id)
  return `logs game ${id} with ${roster.name}`
})

const takesOut = somewhere<RosterShelf, Logged>(({ store }, { games, mistaken }, chance) => {
  const roster = chance.oneOf(store.view().items)
  // Without a roster there is no game either, so the one check below covers both.
  const game = roster?.games?.[0]
  if (!game) return
  store.editAside(roster.id, (before) => removeGame(before, game.id))
  games.delete(game.id)
  mistaken.add(game.id)
  return `takes game ${game.id} out of ${roster.name}`
})

playCourses<Logged>('no game of a Kill Team roster is lost, nor a battle that is played with it', {
  times: 50,
  length: 70,
  begin: async (chance) => ({
    ...(await rosters.begin(chance)),
    ...noEdits(),
    battles: new Set<string>(),
    deleted: new Set<string>(),
    games: new Set<string>(),
    mistaken: new Set<string>(),
  }),
  moves: [
    ...rosters.moves,
    [4, logs],
    [1, takesOut],
    ...movesWith<KTRoster, KTBattle, Logged>({
      make: (id, name) => testRoster(id, { name, ...times() }),
      battle: ({ id: rosterId }, id) => withRoster(0, { id, rosterId, startedAt: times().createdAt }),
      playedWith: ({ rosterId }) => rosterId,
      onDeleted({ games = [] }, table) {
        // Games deleted with their roster needn't survive.
        for (const { id } of games) table.games.delete(id)
        // Where a game was logged elsewhere, the roster is back as it was there.
        table.mistaken.clear()
      },
    }),
  ],
  async end(table) {
    const there = await rosters.rest(table, (store) => store.view().items)
    const games = there.flatMap(({ games = [] }) => games.map(({ id }) => id))
    expect(games).toEqual(expect.arrayContaining([...table.games]))
    // This is the opposite check: a game that was taken out must not return when versions are
    // joined.
    expect(games.filter((id) => table.mistaken.has(id))).toEqual([])
    // Rosters must not bring back a name that was replaced, which the course for gangs doesn't
    // check.
    expect(
      there.map(editIn).filter((edit) => table.former.has(edit)),
      'former names',
    ).toEqual([])
    expectBattles(table)
  },
  clear: rosters.clear,
})

describe('what courses meet only once in thousands', () => {
  // Sets the clock without running any timers; those only run when a test advances them.
  const at = (clock: string) => vi.setSystemTime(new Date(`2026-03-01T${clock}:00.000Z`))
  beforeEach(() => {
    // Comes before the stores are made, so that their timers are faked too.
    vi.useFakeTimers()
    at('10:00')
  })
  afterEach(() => void vi.useRealTimers())

  // The phone joins its game with "second" at 10:30, after the tablet has chosen "third" at 10:20.
  // If the joined version counted as made at 10:30, it would beat the player's later choice.
  test('what joins two versions by itself is no later than what a player changes next', async () => {
    const { apps } = await rosters.begin(CALM)
    const [phone, tablet] = apps as [App<RosterShelf>, App<RosterShelf>]
    const rename = (name: string) => tablet.store.edit('i', (roster) => ({ ...roster, name }))
    phone.store.add(testRoster('i', times()))
    for (const app of [phone, tablet]) await sync(app)
    phone.device.isOnline = false
    phone.store.editAside('i', (roster) => recordGame(roster, testGame('game')))
    at('10:10')
    rename('second')
    await sync(tablet)
    tablet.device.isOnline = false
    at('10:20')
    rename('third')
    at('10:30')
    // The phone syncs twice: first to join its game with the account's version, then to hear of
    // the tablet's "third".
    for (const app of [phone, tablet, phone]) {
      app.device.isOnline = true
      await sync(app)
    }
    for (const { store } of [phone, tablet])
      expect(store.view().items).toMatchObject([{ name: 'third', games: [{ id: 'game' }] }])
    rosters.clear({ apps })
  })

  test('of a gang whose time is ahead of their clocks, two devices make versions of one time: a third one keeps both', async () => {
    const { apps } = await gangs.begin(CALM)
    const [first, second, ahead] = apps as [App<GangShelf>, App<GangShelf>, App<GangShelf>]
    const rename = ({ store }: App<GangShelf>, name: string) => store.edit('i', (gang) => ({ ...gang, name }))
    // The gang's time is an hour ahead of the clock, so the time of day can't be used to order the
    // next edits.
    first.store.add(testGang('i', { updatedAt: '2026-03-01T11:00:00.000Z' }))
    for (const app of apps) await sync(app)
    rename(first, 'e2')
    rename(second, 'e3')
    at('11:10')
    rename(ahead, 'e4')
    // In the second round, the apps that synced early hear what the later ones have sent.
    for (const app of [...apps, ...apps]) await sync(app)
    for (const { store } of apps) expect(store.view().items.map(editIn).sort()).toEqual(['e2', 'e3', 'e4'])
    gangs.clear({ apps })
  })

  test('who deletes a gang before hearing that the account has it loses nothing that was made of it elsewhere', async () => {
    const { apps } = await gangs.begin(CALM)
    const [phone, tablet] = apps as [App<GangShelf>, App<GangShelf>]
    const rename = ({ store }: App<GangShelf>, name: string) => store.edit('i', (gang) => ({ ...gang, name }))
    // The phone no longer hears from the account, but its gang still gets there: the tablet can
    // rename it below.
    phone.device.hears = false
    phone.store.add(testGang('i', times()))
    await vi.advanceTimersByTimeAsync(2000)
    await sync(tablet)
    at('10:10')
    rename(tablet, 'e2')
    await sync(tablet)
    at('10:20')
    rename(phone, 'e3')
    phone.store.remove('i')
    await vi.advanceTimersByTimeAsync(2000)
    phone.device.hears = true
    for (const app of [phone, tablet, phone]) await sync(app)
    // "e3" goes, as the phone deleted the gang after making that edit. "e2" stays, as the phone
    // didn't know of it.
    for (const { store } of [phone, tablet]) expect(store.view().items.map(editIn)).toEqual(['e2'])
    gangs.clear({ apps })
  })

  test('a roster that one window brings back, since a game was played with it, is not deleted by another one', async () => {
    const { apps } = await rosters.begin(CALM)
    const [phone, , first, second] = apps as [App<RosterShelf>, unknown, App<RosterShelf>, App<RosterShelf>]
    phone.store.add(testRoster('i', times()))
    for (const app of apps) await sync(app)
    first.device.isOnline = false
    at('10:10')
    phone.store.editAside('i', (roster) => recordGame(roster, testGame('game')))
    at('10:20')
    first.store.edit('i', (roster) => ({ ...roster, name: 'e2' }))
    // This window is offline and deletes the roster without knowing of the game logged at 10:10.
    first.store.remove('i')
    await vi.advanceTimersByTimeAsync(2000)
    first.device.isOnline = true
    for (const app of [first, second, ...apps]) await sync(app)
    for (const { store } of apps) expect(store.view().items).toMatchObject([{ games: [{ id: 'game' }] }])
    rosters.clear({ apps })
  })

  test('two windows show the same of a gang that was changed elsewhere at the same time', async () => {
    const { apps } = await gangs.begin(CALM)
    const [phone, , first, second] = apps as [App<GangShelf>, unknown, App<GangShelf>, App<GangShelf>]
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
    // Both windows have to settle on the same version under the id "i", here the edit of the
    // phone, which was online.
    for (const { store } of [first, second]) expect(store.get('i')?.name).toBe('e2')
    gangs.clear({ apps })
  })
})
