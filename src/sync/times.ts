import { onAppActivity } from '@/platform/appState'

export const SYNC_RETRY_MS = [5000, 15_000, 60_000, 300_000] as const
export const RESYNC_AFTER_MS = 30_000

/** A missing time is the epoch; a text that is no time gives NaN, with which every comparison is false. */
export const instant = (time: string | null | undefined): number => (time ? Date.parse(time) : 0)

/**
 * The time for a change of an item: later than the version it changes, even where the clock is behind. No other device
 * finds the same one then, or it would take its player's change for this one. `now` is 0 for what devices change by
 * themselves, which gives way to all players.
 */
export function stampAfter(version: string | undefined, now = Date.now()): string {
  const before = instant(version)
  const own = now && 1 + Math.floor(Math.random() * 1000)
  return new Date(before >= now ? before + 1 + own : now).toISOString()
}

export function syncRetryDelay(attempt: number): number {
  const index = Math.min(Math.max(Math.trunc(Number(attempt)) || 0, 0), SYNC_RETRY_MS.length - 1)
  return SYNC_RETRY_MS[index]!
}

/** Also where the clock has been set back since, or there would be no sync until it has caught up. */
export const resyncDue = (lastPull: number, now: number): boolean =>
  now - lastPull >= RESYNC_AFTER_MS || now < lastPull

/** Calls back each time the app comes to the foreground; returns the function that ends it. */
export function onForeground(callback: () => void): () => void {
  return onAppActivity((activity) => {
    if (activity === 'active') callback()
  })
}
