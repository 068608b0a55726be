import { appActivity } from '@/platform/appState'
import { onNetworkReturn } from '@/platform/network'
import { onForeground, resyncDue, syncRetryDelay } from './times'

const PUSH_AFTER_MS = 1200
/** How often an open item is compared with the cloud's version. */
const WATCH_MS = 5000

/** The steps of a store's sync; the runner decides when to run them. */
export interface SyncSteps<Pulled, ToPush> {
  /** Null if the cloud can't be read, and only then. */
  pull(userId: string): Promise<Pulled | null>
  /** Merges the pulled data into the store, and returns what to push. */
  merge(userId: string, pulled: Pulled): ToPush
  /** Resolves to false if the sync has to run again. */
  push(userId: string, toPush: ToPush, current: () => boolean): Promise<boolean>
  /** Sends what has changed here since the last push; resolves like `push`. */
  pushChanges(userId: string): Promise<boolean>
}

export interface SyncRunner {
  /** The signed-in user whose items the store has loaded; null while there is none. */
  setUser(userId: string | null): void
  /** Call this after every change of the items. */
  changed(): void
  /** Reads the cloud again. */
  again(): void
  /**
   * Calls `hasNews` every few seconds, and reads the cloud if it resolves to true; returns the function that stops
   * this.
   */
  watch(hasNews: (userId: string) => Promise<boolean>): () => void
  /** Whether a pull of this user's items has been read and merged. */
  isSynced(userId: string): boolean
  stop(): void
}

/**
 * Runs one store's sync: at sign-in, after changes, when the app returns to the foreground or the network comes back,
 * and again while the cloud can't be read or hasn't accepted everything.
 */
export function createSyncRunner<Pulled, ToPush>(store: SyncSteps<Pulled, ToPush>): SyncRunner {
  let user: string | null = null
  let synced: string | null = null
  let run = 0
  let attempt = 0
  let lastPull = 0
  let retry: ReturnType<typeof setTimeout> | undefined
  let push: ReturnType<typeof setTimeout> | undefined

  function cancel() {
    run += 1
    clearTimeout(retry)
    clearTimeout(push)
  }

  async function start(userId: string) {
    cancel()
    synced = null
    const own = run
    const current = () => own === run
    let settled = false
    try {
      const pulled = await store.pull(userId)
      if (!current()) return
      if (pulled !== null) {
        const toPush = store.merge(userId, pulled)
        synced = userId
        lastPull = Date.now()
        settled = await store.push(userId, toPush, current)
      }
    } catch (error) {
      console.warn('sync run failed', error)
    }
    if (!current()) return
    if (settled) {
      attempt = 0
      return
    }
    // Read the cloud again before anything more is sent, since its content is unknown now.
    synced = null
    retry = setTimeout(again, syncRetryDelay(attempt))
    attempt += 1
  }

  function again() {
    if (user) void start(user)
  }

  async function pushChanges(userId: string) {
    const own = run
    const settled = await store.pushChanges(userId)
    if (!settled && own === run) again()
  }

  const endForeground = onForeground(() => {
    if (synced !== user || resyncDue(lastPull, Date.now())) again()
  })
  const endNetwork = onNetworkReturn(() => {
    attempt = 0
    again()
  })

  return {
    again,
    setUser(userId) {
      if (userId === user) return
      cancel()
      user = userId
      synced = null
      attempt = 0
      again()
    },
    changed() {
      const userId = user
      if (!userId || synced !== userId) return
      clearTimeout(push)
      push = setTimeout(() => void pushChanges(userId), PUSH_AFTER_MS)
    },
    watch(hasNews) {
      const look = async () => {
        const userId = user
        if (!userId || synced !== userId || appActivity() !== 'active') return
        if ((await hasNews(userId)) && synced === userId) again()
      }
      void look()
      const timer = setInterval(look, WATCH_MS)
      return () => clearInterval(timer)
    },
    isSynced: (userId) => synced === userId,
    stop() {
      cancel()
      user = null
      synced = null
      endForeground()
      endNetwork()
    },
  }
}
