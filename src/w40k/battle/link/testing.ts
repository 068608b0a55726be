/*
 * Builds simulated phones that run the battle store, engine and link over in-memory storage and
 * shared channels, so that a test can play both ends of a live battle. createPhone assembles one
 * phone around a device, and can end its running app and start it again on the same storage.
 * createLinkedPhones puts two such phones into one room, with sessions that mirror each other.
 * sideOf then reduces a session to one player's data, so that the two phones can be compared.
 */
import { flip, type Side } from '@/battle/sides'
import { createChannels, RELIABLE_DELIVERY } from '@/battle/testing/channels'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import type { TextStore } from '@/platform/textStore'
import { SECONDARY_MISSIONS } from '@/w40k/data/missions'
import type { Roster } from '@/w40k/lists/records'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import { createBattleEngine } from '../engine/engine'
import { openBattle } from '../engine/opening'
import type { BattleSession, CpLogEntry, SecondaryEvent } from '../records'
import { createBattleStore } from '../store/battleStore'
import { battle, myList } from '../testing'
import { createBattleLink } from './battleLink'
import { createFinalScoreSync } from './finalScoreSync'

// Phones at one table, for tests with fake timers.

const rosterOf = (lists: readonly Roster[]) => (id: string) => lists.find((list) => list.id === id)

/** Advances the fake time, and lets pending work run. */
export type Wait = (ms: number) => Promise<unknown>

/**
 * The storage and the clock that the windows of one browser share. `ahead`: by how many milliseconds the clock is fast.
 */
const createDevice = () => ({ texts: createMemoryStore(), ahead: 0 })

/**
 * The getters read `running` anew on each access, so they give the current store, client and
 * session after a restart or kill. A store that a test keeps in a variable still belongs to the
 * ended run. Pass the `device` of one phone to a second call to get another window on the same
 * storage.
 */
export async function createPhone(
  channels: ReturnType<typeof createChannels>,
  lists: readonly Roster[],
  wait: Wait,
  device = createDevice(),
) {
  // Outlives a single run: setLists also changes it here, so that the app gets the new lists when
  // it starts again.
  let held = lists
  const notices: string[] = []

  // Each run has its own `isKilled`, so killing one doesn't block the writes of the next, although
  // both use the same device.
  function start() {
    let isKilled = false
    const storage: TextStore = {
      ...device.texts,
      // After a kill, a write never reaches the shared texts, and its promise never settles, so
      // code that awaits it doesn't go on as if the write had worked.
      setMany: (changes) => (isKilled ? new Promise(() => {}) : device.texts.setMany(changes)),
    }
    const client = channels.client(device)
    const store = createBattleStore(storage)
    store.follow('anon', null)
    const engine = createBattleEngine(store)
    const link = createBattleLink(store, engine, client, storage)
    const lastWord = createFinalScoreSync(store, client)
    engine.surround({
      getRoster: rosterOf(held),
      notify: (title, message) => void notices.push(`${title}: ${message}`),
    })
    // The link and the score sync stop before the engine and the store that they were built on.
    const stop = () => {
      link.stop()
      lastWord.stop()
      engine.stop()
      store.stop()
    }
    // The order matters: with the flag set first, writes made while stopping are lost too, and the
    // client is dropped before the link stops.
    const kill = () => {
      isKilled = true
      channels.drop(client)
      stop()
    }
    return { client, store, engine, stop, kill }
  }
  let running = start()
  await wait(10)

  return {
    device,
    notices,
    get store() {
      return running.store
    },
    get client() {
      return running.client
    },
    get now() {
      return running.engine.data.getState()
    },
    // Needs a started battle, since the assertion hides a missing session from the type.
    get session(): BattleSession {
      return running.store.data.getState().session!
    },
    /** Replaces the phone's lists, which can be edited or deleted during a battle. */
    setLists(next: readonly Roster[]): void {
      held = next
      running.engine.surround({ getRoster: rosterOf(next) })
    },
    online: (online: boolean) => channels.connect(running.client, online),
    stop: () => running.stop(),
    async restart() {
      // Unlike a kill, a restart waits for the saves, so that the new run finds the latest state
      // in storage.
      await running.store.saved()
      running.stop()
      running = start()
      await wait(10)
    },
    /** Kills the app: unsaved changes are lost, and the other phones aren't told. */
    async kill() {
      running.kill()
      running = start()
      await wait(10)
    },
  }
}

export type Phone = Awaited<ReturnType<typeof createPhone>>

export const lists = {
  ana: { ...myList('orks', [{ name: 'Boyz' }, { name: 'Nobz' }]), id: 'ana' },
  bo: {
    ...myList('necrons', [{ name: 'Imotekh the Stormlord' }, { name: 'Necron Warriors' }]),
    id: 'bo',
  },
}

/**
 * Both linked phones have this list beside their own, so that a test can change to it.
 */
export const newList = {
  ...myList('orks', [{ name: 'Nobz' }]),
  id: 'new',
  name: 'New',
  detachmentNames: ['War Horde'],
  updatedAt: '2026-02-01T00:00:00.000Z',
}

/** Two linked phones in one room. Ana has the first turn. */
export async function createLinkedPhones(
  wait: Wait,
  fields: Partial<BattleSession> = {},
  weather = RELIABLE_DELIVERY,
  armies = lists,
) {
  const channels = createChannels()
  // Set before the first phone is created, so that it already applies when the phones meet.
  channels.weather = weather
  const phone = async (own: 'ana' | 'bo', other: 'ana' | 'bo', firstTurn: Side) => {
    const made = await createPhone(channels, [armies[own], newList], wait)
    // `fields` come last and go to both phones unchanged. A value that depends on the side, such
    // as `firstTurn`, would then be the same on both instead of mirrored.
    const session = battle({
      rosterId: own,
      rosterName: own,
      myName: own,
      opponentName: other,
      opponentArmy: rosterToShared(armies[other]),
      roomCode: 'R',
      firstTurn,
      defender: flip(firstTurn),
      secondaryMode: 'tactical',
      secondaries: [],
      deck: [...SECONDARY_MISSIONS],
      ...fields,
    })
    made.store.startSession(openBattle(session, armies[own]))
    return made
  }
  const ana = await phone('ana', 'bo', 'me')
  const bo = await phone('bo', 'ana', 'opponent')
  await wait(20)
  return { channels, ana, bo }
}

/**
 * Leaves out `turn` and `recordedIn` where the entry has none, so that no undefined fields get
 * into the comparison.
 */
const flipped = ({ turn, recordedIn, ...entry }: CpLogEntry): CpLogEntry => ({
  ...entry,
  ...(turn && { turn: flip(turn) }),
  ...(recordedIn && { recordedIn: { ...recordedIn, turn: flip(recordedIn.turn) } }),
})

/** One player's side in a form that can be compared between the two phones. */
export function sideOf(session: BattleSession, side: Side) {
  // Removes `side` after filtering, since the same player is 'me' on one phone and 'opponent' on
  // the other.
  const bySide = <Row extends { side: Side }>(rows: readonly Row[]) =>
    rows.filter((row) => row.side === side).map(({ side: _, ...row }) => row)
  // Ana's turn is 'me' on her phone and 'opponent' on Bo's. Flipping the turns for the opponent's
  // side makes sideOf(ana.session, 'me') comparable with sideOf(bo.session, 'opponent').
  const ledger = side === 'me' ? session.cpLog : session.cpLog.map(flipped)
  return {
    score: session[side],
    rounds: session.primaryByRound[side],
    ledger: bySide(ledger),
    cards: bySide<SecondaryEvent>(session.secondaryEvents),
    marks: session.deadCpUnits?.[side] ?? [],
    lost: session.modelsLost?.[side] ?? {},
  }
}
