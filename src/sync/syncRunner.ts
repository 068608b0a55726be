import { onForeground, resyncDue, syncRetryDelay } from './cloudSync'

const PUSH_AFTER_MS = 1200

/** What a store does itself in each run; when it is done is the runner's business. */
export interface SyncSteps<Pulled, ToPush> {
  /** Null exactly when the cloud cannot be read. */
  pull(userId: string): Promise<Pulled | null>
  /** Merges into the store and answers what to push. */
  merge(userId: string, pulled: Pulled): ToPush
  push(userId: string, toPush: ToPush, current: () => boolean): Promise<void>
  /** Sends what has changed here since the last push. */
  pushChanges(userId: string): Promise<void>
}

export interface SyncRunner {
  /** The signed-in user whose items the store has loaded; null while there is none. */
  setUser(userId: string | null): void
  /** To be called after every change of the items. */
  changed(): void
  /** Whether a pull of this user's items has been read and merged. */
  isSynced(userId: string): boolean
  stop(): void
}

/** Runs one store's sync: at sign-in, again while the cloud cannot be read, on return to the foreground, after changes. */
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
    const own = run
    const current = () => own === run
    try {
      const pulled = await store.pull(userId)
      if (!current()) return
      if (pulled !== null) {
        const toPush = store.merge(userId, pulled)
        synced = userId
        attempt = 0
        lastPull = Date.now()
        await store.push(userId, toPush, current)
        return
      }
    } catch (error) {
      console.warn('sync run failed', error)
    }
    if (synced === userId || !current()) return
    retry = setTimeout(() => void start(userId), syncRetryDelay(attempt))
    attempt += 1
  }

  const endForeground = onForeground(() => {
    if (!user || synced !== user || !resyncDue(lastPull, Date.now())) return
    synced = null
    void start(user)
  })

  return {
    setUser(userId) {
      if (userId === user) return
      cancel()
      user = userId
      synced = null
      attempt = 0
      if (userId) void start(userId)
    },
    changed() {
      const userId = user
      if (!userId || synced !== userId) return
      clearTimeout(push)
      push = setTimeout(() => void store.pushChanges(userId), PUSH_AFTER_MS)
    },
    isSynced: (userId) => synced === userId,
    stop() {
      cancel()
      user = null
      synced = null
      endForeground()
    },
  }
}
