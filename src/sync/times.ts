import { onAppActivity } from '@/platform/appState'

export const SYNC_RETRY_MS = [5000, 15_000, 60_000, 300_000] as const
export const RESYNC_AFTER_MS = 30_000

/** A missing time counts as the epoch; an invalid one gives NaN, so that every comparison with it is false. */
export const instantOf = (time: string | null | undefined): number => (time ? Date.parse(time) : 0)

/** A time later than `version`: `now`, or `by` ms after `version` if `now` is too early. */
function timeAfter(version: string | undefined, now: number, by: number): string {
  const before = instantOf(version)
  return new Date(before >= now ? before + by : now).toISOString()
}

/**
 * The time for a player's change of an item. If the clock is behind, a random amount is added to the previous version's
 * time, so that another device doesn't get the same time for a different change.
 */
export const editTimeLaterThan = (version: string | undefined): string =>
  timeAfter(version, Date.now(), 2 + Math.floor(Math.random() * 1000))

/**
 * 1 ms after an item's last change (`version`), or `now` if later. For deletions and automatic changes: players' edits
 * should win.
 */
export const earliestTimeAfter = (version: string | undefined, now = 0): string => timeAfter(version, now, 1)

export function syncRetryDelay(attempt: number): number {
  const index = Math.min(Math.max(Math.trunc(Number(attempt)) || 0, 0), SYNC_RETRY_MS.length - 1)
  return SYNC_RETRY_MS[index]!
}

/**
 * Whether it is time for another pull. Also true if the clock has been set back since the last one: otherwise, there
 * would be no sync until it has caught up.
 */
export const resyncDue = (lastPull: number, now: number): boolean =>
  now - lastPull >= RESYNC_AFTER_MS || now < lastPull

/** Calls back each time the app comes to the foreground; returns the function that unsubscribes. */
export function onForeground(callback: () => void): () => void {
  return onAppActivity((activity) => {
    if (activity === 'active') callback()
  })
}
