import { backend } from '@/backend/client'
import { reloadApp } from '@/platform/reload'

const pause = (ms: number) => new Promise<undefined>((resolve) => setTimeout(resolve, ms))

const SETTLE_MS = 250
/** If the app still runs this long after its reload, the reload has failed. */
const RELOAD_MS = 5000

/**
 * Restarts the app. Returns only if that failed, with the error if there was one. `atMostMs` limits all steps together,
 * so that none keeps the player waiting for ever.
 */
export async function restartApp(reload = reloadApp, atMostMs = SETTLE_MS + RELOAD_MS): Promise<unknown> {
  async function steps() {
    // Stop refreshing the token: a refresh cut off half-way would sign the player out.
    await backend.auth.stopAutoRefresh().catch(() => {})
    await pause(SETTLE_MS)
    await reload()
    // Wait for the reload, which will end this code.
    await new Promise(() => {})
  }
  const error = await Promise.race([steps().catch((thrown: unknown) => thrown), pause(atMostMs)])
  await backend.auth.startAutoRefresh().catch(() => {})
  return error
}
