import { backend } from '@/backend/client'
import { reloadApp } from '@/platform/reload'

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

const SETTLE_MS = 250
/** An app that still runs this long after its reload was not reloaded. */
const RELOAD_MS = 5000

/** Restarts the app. Comes back only when that failed and the app runs on. */
export async function restartApp(): Promise<void> {
  // A token refresh cut off half-way would sign the player out.
  await backend.auth.stopAutoRefresh().catch(() => {})
  await pause(SETTLE_MS)
  try {
    await reloadApp()
    await pause(RELOAD_MS)
  } catch {}
  await backend.auth.startAutoRefresh().catch(() => {})
}
