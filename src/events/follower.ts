import { createStore, type StoreApi } from 'zustand/vanilla'
import { isRecent } from '@/basics/isRecent'
import { appActivity } from '@/platform/appState'
import { onNetworkLoss, onNetworkReturn } from '@/platform/network'
import { onForeground } from '@/sync/times'
import type { Event, EventBundle } from './records'
import { subscribeEvent } from './service/live'
import { eventCodeDeleted, getEventBundle, getEventByCode, getEventById } from './service/reads'

/** The state of an event's page: the event's data and how loading it went. */
export interface FollowedEvent extends EventBundle {
  event?: Event
  /** True until the first load is over. */
  loading: boolean
  /** Why the last load failed; what was loaded before stays. */
  problem?: string
  /** An event with this code existed, but has been deleted. */
  deleted: boolean
  /** The event's new code, if it has been changed. */
  movedTo?: string
}

export interface EventFollower {
  store: StoreApi<FollowedEvent>
  /** Fetches the event again. Calls during a fetch lead to one more fetch after it. */
  reload: () => Promise<void>
  /** Keeps the event up to date until the returned function is called. */
  follow: () => () => void
}

const NOT_LOADED: FollowedEvent = {
  players: [],
  pairings: [],
  teams: [],
  matches: [],
  loading: true,
  deleted: false,
}

/** Minimum time between two fetches caused by change notices: a round of pairings sends one notice per row. */
const MIN_FETCH_GAP_MS = 600
/**
 * How often to fetch a private event, or retry after a failed fetch. People who only have a private event's code get no
 * change notices.
 */
const REREAD_MS = 30_000

export function followEvent(code: string): EventFollower {
  const store = createStore<FollowedEvent>(() => NOT_LOADED)
  let knownId: string | undefined

  async function find() {
    const byCode = await getEventByCode(code)
    if (byCode.error !== null || byCode.data || !knownId) return byCode
    return getEventById(knownId)
  }

  async function load(): Promise<void> {
    const { data: event, error } = await find()
    if (error !== null) return store.setState({ problem: error, loading: false })
    if (!event) {
      const deleted = knownId !== undefined || (await eventCodeDeleted(code))
      return store.setState({ event: undefined, deleted, problem: undefined, loading: false })
    }
    if (event.code !== code.toUpperCase()) return store.setState({ movedTo: event.code })
    knownId = event.id
    // One request for everything, since all who watch a tournament fetch it at the same moment.
    const bundle = await getEventBundle(event.id, event.code)
    // Don't show the event until its players have loaded.
    if (bundle.error !== null && !store.getState().event)
      return store.setState({ problem: bundle.error, loading: false })
    const entries = bundle.data ?? {}
    store.setState({ ...entries, event, deleted: false, problem: bundle.error ?? undefined, loading: false })
  }

  // ---- One fetch at a time ----

  let began = Number.NEGATIVE_INFINITY
  let running: Promise<void> | undefined
  let next: Promise<void> | undefined
  const start = (): Promise<void> => {
    began = Date.now()
    running = load().finally(() => {
      running = undefined
    })
    return running
  }
  const reload = (): Promise<void> => {
    if (!running) return start()
    next ??= running.then(() => {
      next = undefined
      return start()
    })
    return next
  }

  /** Fetches the event again, unless the app is in the background. It is then fetched on return. */
  const reread = () => {
    if (appActivity() !== 'background') void reload()
  }
  let resting: ReturnType<typeof setTimeout> | undefined
  function notice(): void {
    resting ??= setTimeout(
      () => {
        resting = undefined
        reread()
      },
      isRecent(began, MIN_FETCH_GAP_MS) ? began + MIN_FETCH_GAP_MS - Date.now() : 0,
    )
  }

  return {
    store,
    reload,
    follow() {
      let followed: string | undefined
      let stop: (() => void) | undefined
      const listen = ({ event }: FollowedEvent) => {
        if (!event || event.id === followed) return
        stop?.()
        followed = event.id
        stop = subscribeEvent(event.id, notice)
      }
      listen(store.getState())
      const unlisten = store.subscribe(listen)
      const timer = setInterval(() => {
        const { event, problem } = store.getState()
        if (event?.private || problem !== undefined) reread()
      }, REREAD_MS)
      // Notices are missed while the app is in the background or offline, so fetch again afterwards. When the network
      // is lost, the failing fetch tells the player.
      const ends = [onForeground(notice), onNetworkReturn(notice), onNetworkLoss(notice)]
      return () => {
        unlisten()
        stop?.()
        for (const end of ends) end()
        clearInterval(timer)
        clearTimeout(resting)
        resting = undefined
      }
    },
  }
}
