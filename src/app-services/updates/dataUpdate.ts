import { appUpdates } from '@/platform/appUpdates'
import { onForeground } from '@/sync/times'

let isChecking = false
let lastCheck = Number.NEGATIVE_INFINITY

/** Looks for a newer version and downloads it. True when there was one; never fails. */
export async function checkForDataUpdate(): Promise<boolean> {
  if (!appUpdates.enabled || isChecking) return false
  const now = Date.now()
  const since = now - lastCheck
  // Check again if the clock was set back.
  if (since >= 0 && since < appUpdates.checkEveryMs) return false
  isChecking = true
  lastCheck = now
  try {
    if (!(await appUpdates.check())) return false
    await appUpdates.fetch()
    return true
  } catch {
    return false
  } finally {
    isChecking = false
  }
}

/**
 * Checks for a new version of the app whenever the player returns to it, and downloads it. Returns the function that
 * ends these checks.
 */
export const startOtaRefresh = (): (() => void) => onForeground(() => void checkForDataUpdate())
