/*
 * Plays seeded random Crusade actions on two simulated devices of one account, against a server
 * started for the tests, and checks that both end with the same battles, lists and honours. Each
 * device has its own memory storage, stores and switchable network, while the signed-in client and
 * the fake clock are shared. Timers run only when the clock is advanced, so changes reach the
 * cloud through `quiet`, which also waits for the calls under way.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { seededRandom } from '@/basics/seededRandom'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import { createCloudTable } from '@/sync/cloudTable'
import type { ItemCloud } from '@/sync/syncedStore'
import { crusadeClock, isCrusadeForce } from '@/w40k/lists/crusade/records'
import { settleBattleTx } from '@/w40k/lists/crusade/settle'
import { addHonourTx, buyRequisitionTx } from '@/w40k/lists/crusade/transactions'
import { createListStore } from '@/w40k/lists/listStore'
import { listOperations } from '@/w40k/lists/operations'
import type { Roster } from '@/w40k/lists/records'
import { crusadeForce, entry, list } from '@/w40k/lists/testing'
import { startServer } from '../../../../server/server'
import { connect, signUp } from '../../../../server/testing'
import type { BattleRecord } from '../records'
import { crusadeGameOf, unsettledCrusadeGames } from '../rules/formats/crusade'
import { battle } from '../testing'
import { recordFromSession } from './battleRecord'
import { createBattleStore } from './battleStore'

/**
 * Vitest moves `vi.mock` above the imports, so the holder its factory refers to has to be hoisted
 * too. The test fills in the client before any device exists.
 */
const session = vi.hoisted(() => ({ client: null as unknown as SupabaseClient }))
vi.mock('@/backend/client', () => ({
  backend: {
    from: (table: string) => session.client.from(table),
    // Looked up at each use, because every seed connects a new client.
    get auth() {
      return session.client.auth
    },
  },
}))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  server = await startServer()
})
afterAll(() => server.close())

const stops: (() => void)[] = []
afterEach(() => {
  // `splice(0)` empties the list as it hands out the stops, so no device is stopped again after
  // the next seed.
  for (const stop of stops.splice(0)) stop()
  vi.useRealTimers()
})

/**
 * Cloud calls of both devices that are still under way. Advancing the fake clock doesn't finish
 * them, so `quiet` awaits them here.
 */
const calls = new Set<Promise<unknown>>()

interface Network {
  /** A deaf device is heard by the cloud, but hears no answer. */
  state: 'on' | 'off' | 'deaf'
}

function reached<T>(cloud: ItemCloud<T>, network: Network): ItemCloud<T> {
  const call = <A>(ask: () => Promise<A>, failed: A): Promise<A> => {
    // Read once at the start: a switch of the network doesn't change the outcome of a call already
    // under way.
    const { state } = network
    if (state === 'off') return Promise.resolve(failed)
    // For a deaf device the call has really run, so a push can land although the device takes it
    // for failed.
    const answer = ask().then((given) => (state === 'deaf' ? failed : given))
    calls.add(answer)
    void answer.finally(() => calls.delete(answer))
    return answer
  }
  return {
    ...cloud,
    pull: (...args) => call(() => cloud.pull(...args), null),
    version: (...args) => call(() => cloud.version(...args), null),
    push: (...args) => call(() => cloud.push(...args), { landed: [], settled: false }),
    softDelete: (...args) => call(() => cloud.softDelete(...args), false),
  }
}

function device(user: string) {
  const storage = createMemoryStore()
  const network: Network = { state: 'on' }
  const clouds = [
    reached(createCloudTable<Roster>({ table: 'rosters' }), network),
    reached(createCloudTable<BattleRecord>({ table: 'battles' }), network),
  ] as const
  const open = () => ({
    lists: createListStore(storage, clouds[0]),
    log: createBattleStore(storage, clouds[1]),
  })
  let app = open()
  const stop = () => {
    app.lists.stop()
    app.log.stop()
  }
  // `stop` looks up `app` when it runs, so after a restart it reaches the current stores.
  stops.push(() => stop())
  const quiet = async () => {
    for (let round = 0; round < 4; round++) {
      await vi.advanceTimersByTimeAsync(1300)
      // Repeated until the set is empty, since an answer can set off further calls.
      while (calls.size) await Promise.all(calls)
    }
  }
  return {
    network,
    quiet,
    // A getter, because `restart` replaces the stores; a reference kept from before would point to
    // stopped ones.
    get operations() {
      return listOperations(app.lists)
    },
    get log() {
      return app.log
    },
    get: (id: string) => app.lists.get(id),
    items: () => app.lists.data.getState().items,
    // Saving comes before stopping, so that the new stores find every change in the storage, which
    // is kept along with the network state.
    async restart() {
      await app.lists.saved()
      await app.log.saved()
      stop()
      app = open()
      app.lists.follow(user, user)
      app.log.follow(user, user)
      await quiet()
    },
  }
}

const facts = () => ({ character: false, exempt: false })

test.each([1, 3, 7])(
  'whatever two devices do to a Crusade, each battle is settled or waits, and no honour is lost: schedule %i',
  async (seed) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    // Only these are faked; other scheduling stays real, so that the server can answer while the
    // clock stands still.
    vi.useFakeTimers({
      now: new Date('2026-03-01T10:00:00.000Z'),
      toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
    })
    await server.db.exec('delete from public.rosters; delete from public.battles')
    session.client = connect(server)
    const user = await signUp(server, session.client, `crusader-${seed}@example.com`)
    const random = seededRandom(seed)
    const oneOf = <T>(options: readonly T[]) => options[Math.floor(random() * options.length)]!
    const devices = [device(user), device(user)]
    const [first, second] = devices as [ReturnType<typeof device>, ReturnType<typeof device>]
    await first.restart()
    const crusade = crusadeForce({ rp: 10, startedAt: '2026-03-01T09:00:00.000Z' })
    first.operations.importRoster(list([entry('u'), entry('v')], { id: 'f', crusade }))
    await first.quiet()
    await second.restart()

    const honours: string[] = []
    const battles: string[] = []
    for (let step = 0; step < 14; step++) {
      const one = oneOf(devices)
      // Moves the time for both devices without firing timers, so changes of different steps get
      // different times.
      vi.setSystemTime(Date.now() + 60_000)
      const update = (next: (roster: Roster) => Roster) => one.operations.updateCrusade('f', next)
      const force = one.get('f')!
      // One number picks the deed: 0.6 buys a requisition, 0.9 switches the network. If the force
      // isn't a Crusade force, 0.3 falls through to the requisition as well.
      const deed = random()
      if (deed < 0.25) battles.push(one.log.addBattle(recordFromSession(battle({ rosterId: 'f' }))))
      else if (deed < 0.5 && isCrusadeForce(force)) {
        // This is the device's own view: the other one may have settled the same game already,
        // which is how a battle gets settled twice.
        const [game] = unsettledCrusadeGames(one.log.data.getState().battles, force, one.get)
        if (!game) continue
        const units = [{ uid: 'u', destroyed: false, kills: 1, marked: false, bonusXp: 0 }]
        const outcome = { battleId: game.id, result: 'win', units, bonusRp: 0 } as const
        // Settling changes the force and then the battle's record, which sync through separate
        // tables, so the other device can see one without the other.
        update((roster) => settleBattleTx(roster, outcome, facts, crusadeClock()))
        one.log.updateBattle(game.id, { crusade: { forceId: 'f', settledAt: new Date().toISOString() } })
      } else if (deed < 0.65) update((roster) => buyRequisitionTx(roster, 'supply', crusadeClock()))
      else if (deed < 0.85) {
        honours.push(`honour ${step}`)
        const honour = { kind: 'custom', name: `honour ${step}`, points: 1 } as const
        update((roster) => addHonourTx(roster, oneOf(['u', 'v']), honour, crusadeClock()))
      } else one.network.state = oneOf(['on', 'off', 'deaf'])
      if (random() < 0.4) await one.quiet()
      if (random() < 0.2) await one.restart()
    }
    for (const one of devices) one.network.state = 'on'
    // The devices take turns three times, so what the second one sends in one round can reach the
    // first in the next.
    for (const one of [...devices, ...devices, ...devices]) await one.restart()

    for (const one of devices) {
      const force = one.get('f')!
      const log = one.log.data.getState().battles
      expect(log.map(({ id }) => id).sort()).toEqual([...battles].sort())
      const waiting = isCrusadeForce(force) ? unsettledCrusadeGames(log, force, one.get) : []
      // Keeps games whose own state agrees with the waiting list: settled and not waiting, or
      // unsettled and waiting.
      const told = log.filter((game) => crusadeGameOf(game, one.get)?.settled !== waiting.includes(game))
      expect(told).toHaveLength(battles.length)
      const settled = force.crusade!.log.filter(({ kind }) => kind === 'battle')
      // With 5 battles, 3 settled and 2 waiting add up. One settled twice would give 4 + 2 = 6 and
      // fail.
      expect(settled.length + waiting.length).toBe(battles.length)
      // Collected from all lists, not just `f`, so an honour that ended up on another list counts
      // as kept; the set below ignores repeats.
      const kept = one.items().flatMap(({ units }) => units.flatMap((unit) => unit.crusade?.honours ?? []))
      expect([...new Set(kept.map(({ name }) => name))].sort()).toEqual([...honours].sort())
    }
    expect(
      first
        .items()
        .map(({ id }) => id)
        .sort(),
    ).toEqual(
      second
        .items()
        .map(({ id }) => id)
        .sort(),
    )
  },
  60_000,
)
