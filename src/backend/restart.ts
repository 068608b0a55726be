import { backend } from '@/backend/client'
import { reloadApp } from '@/platform/reload'

const pause = (ms: number) => new Promise<undefined>((resolve) => setTimeout(resolve, ms))

const SETTLE_MS = 250
/** An app that still runs this long after its reload was not reloaded. */
const RELOAD_MS = 5000

/**
 * Restarts the app. Comes back only when that failed and the app runs on, with the error if there was one. `atMostMs`
 * counts from now: no step may keep the player waiting for ever.
 */
export async function restartApp(reload = reloadApp, atMostMs = SETTLE_MS + RELOAD_MS): Promise<unknown> {
  async function steps() {
    // A token refresh cut off half-way would sign the player out.
    await backend.auth.stopAutoRefresh().catch(() => {})
    await pause(SETTLE_MS)
    await reload()
    // The reload is under way, and ends all this.
    await new Promise(() => {})
  }
  const error = await Promise.race([steps().catch((thrown: unknown) => thrown), pause(atMostMs)])
  await backend.auth.startAutoRefresh().catch(() => {})
  return error
}
