import { createStore } from 'zustand/vanilla'
import { withFields } from '@/basics/fields'
import type { TextStore } from '@/platform/textStore'
import { createDeviceStore, type StoreData } from '@/sync/deviceStore'
import type { ItemKind } from '@/sync/itemKind'
import { editTimeLaterThan } from '@/sync/times'
import { PRESENT_EDITION } from '@/w40k/data/editionIds'
import type { TournamentRun } from '../records'
import type { BattleStore } from '../store/battleStore'
import { healTournamentRun, newRunId, runViews, untagRun } from './tournamentRuns'

/** Tournament runs stay on the device. Other devices rebuild them from their games. */
const RUNS: ItemKind<TournamentRun, never> = {
  name: 'quorvel.tournaments',
  read: healTournamentRun,
  keys: (identity) => ({
    items: `quorvel.tournaments.v1:${identity}`,
    extras: {},
    declined: `quorvel.tournaments.declined.v1:${identity}`,
  }),
}

/** The fields that a player enters to start a tournament. */
export type NewTournamentRun = Omit<
  TournamentRun,
  'id' | 'createdAt' | 'updatedAt' | 'finishedAt' | 'edition'
>

/**
 * Whether the stored data was read. After a failed read, a store counts as loaded too, but holds only what was added
 * since.
 */
const isRead = ({ loaded, trouble }: Pick<StoreData<unknown, never>, 'loaded' | 'trouble'>): boolean =>
  loaded && trouble !== 'unread'

export function createTournamentRunStore(
  storage: TextStore,
  log: Pick<BattleStore, 'data' | 'updateBattle'>,
) {
  const device = createDeviceStore(storage, RUNS)

  const view = () => {
    const { items, offer } = device.data.getState()
    const loaded = isRead(device.data.getState())
    const views = runViews(items, log.data.getState().battles)
    // Until the stored tournaments have been read, leave out those rebuilt from games: they may be stored, too.
    return { loaded, views: loaded ? views : views.filter(({ local }) => local), offer }
  }
  const data = createStore(view)
  const ends = [
    device.data.subscribe(() => data.setState(view())),
    log.data.subscribe((now, before) => {
      if (now.battles !== before.battles) data.setState(view())
    }),
  ]

  /** Changes a tournament. If this device only knew it from its games, it is stored here from now on. */
  function change(id: string, fields: Partial<TournamentRun>): void {
    const run = data.getState().views.find((known) => known.run.id === id)?.run
    if (!run) return
    const changed = withFields<TournamentRun>(run, { ...fields, updatedAt: editTimeLaterThan(run.updatedAt) })
    const others = device.data.getState().items.filter((other) => other.id !== id)
    device.change({ items: [changed, ...others] })
  }

  /** Runs `then` once the battle log has been read. */
  function whenLogged(then: () => void): void {
    if (isRead(log.data.getState())) {
      then()
      return
    }
    const end = log.data.subscribe((state) => {
      if (!isRead(state)) return
      end()
      then()
    })
  }

  return {
    data,
    follow: device.follow,
    saved: device.saved,
    answerOffer: device.answerOffer,
    start(input: NewTournamentRun): string | undefined {
      if (!device.data.getState().identity) return undefined
      const now = new Date().toISOString()
      const run = withFields<TournamentRun>({
        ...input,
        id: newRunId(),
        createdAt: now,
        updatedAt: now,
        edition: PRESENT_EDITION,
      })
      device.change({ items: [run, ...device.data.getState().items] })
      return run.id
    },
    finish: (id: string) => change(id, { finishedAt: new Date().toISOString() }),
    reopen: (id: string) => change(id, { finishedAt: undefined }),
    remove(id: string): void {
      const { identity } = device.data.getState()
      whenLogged(() => {
        if (device.data.getState().identity !== identity) return
        for (const game of untagRun(log.data.getState().battles, id)) log.updateBattle(game.id, game.update)
        const run = device.get(id)
        if (run) device.remove(run)
      })
    },
    stop(): void {
      for (const end of ends) end()
      device.stop()
    },
  }
}
