import * as Updates from 'expo-updates'

/** The state of the update service. Stays the same object until something changes. */
export interface UpdateState {
  checking: boolean
  downloading: boolean
  /** A newer version was found. */
  available: boolean
  availableId?: string
  /** A newer version has been downloaded, and runs from the next start on. */
  pending: boolean
  downloadedId?: string
  /** Whether a check has finished since the app started. */
  checked: boolean
}

/** Updates of the app, over the air on a phone and from the page's own server in a browser. */
export interface AppUpdates {
  /** False if the app can't update itself, as in a development build. */
  enabled: boolean
  /** The running version; null if it is the code that came with the installed build. */
  runningId: string | null
  /** Whether the code that came with the installed build is running. */
  embedded: boolean
  /** The version of the installed build, which updates have to match. */
  runtime: string | null
  createdAt: Date | null
  /** The least time between the starts of two checks. */
  checkEveryMs: number
  state(): UpdateState
  on(listener: () => void): () => void
  /** Whether there is a newer version. */
  check(): Promise<boolean>
  fetch(): Promise<void>
  /** Starts the newer version. Returns only if that failed. */
  reload(): Promise<void>
}

type Context = typeof Updates.latestContext

const idOf = (manifest: Context['latestManifest']): string | undefined =>
  manifest && 'id' in manifest ? manifest.id || undefined : undefined

const stateOf = (context: Context): UpdateState => ({
  checking: context.isChecking,
  downloading: context.isDownloading,
  available: context.isUpdateAvailable,
  availableId: idOf(context.latestManifest),
  pending: context.isUpdatePending,
  downloadedId: idOf(context.downloadedManifest),
  checked: context.lastCheckForUpdateTime !== undefined,
})

let seen: Context | undefined
let state: UpdateState

export const appUpdates: AppUpdates = {
  enabled: Updates.isEnabled,
  runningId: Updates.isEmbeddedLaunch ? null : Updates.updateId,
  embedded: Updates.isEmbeddedLaunch,
  runtime: Updates.runtimeVersion || null,
  createdAt: Updates.createdAt,
  checkEveryMs: 15 * 60_000,
  state() {
    if (seen !== Updates.latestContext) {
      seen = Updates.latestContext
      state = stateOf(seen)
    }
    return state
  },
  on(listener) {
    const subscription = Updates.addUpdatesStateChangeListener(listener)
    return () => subscription.remove()
  },
  check: async () => (await Updates.checkForUpdateAsync()).isAvailable,
  fetch: async () => void (await Updates.fetchUpdateAsync()),
  reload: () => Updates.reloadAsync(),
}

/** Does nothing here: a phone always has the app's code, while a browser has to be told to store it. */
export function cacheAppForOffline(): void {}
