import { onAppActivity } from '@/platform/appState'

export const SYNC_RETRY_MS = [5000, 15_000, 60_000, 300_000] as const
export const RESYNC_AFTER_MS = 30_000

/** A missing time is the epoch; a text that is no time gives NaN, with which every comparison is false. */
export const instant = (time: string | null | undefined): number => (time ? Date.parse(time) : 0)

/** Later than the version, even where the clock is behind: by so much then. */
function timeAfter(version: string | undefined, now: number, by: number): string {
  const before = instant(version)
  return new Date(before >= now ? before + by : now).toISOString()
}

/**
 * The time for a player's change of an item. Where the clock is behind, how much later it is than the changed version is
 * their own, or another device would find the same time for another change.
 */
export const stampAfter = (version: string | undefined): string =>
  timeAfter(version, Date.now(), 2 + Math.floor(Math.random() * 1000))

/** The very next time, for what gives way to players' changes: deletions, and what devices do by themselves. */
export const nextAfter = (version: string | undefined, now = 0): string => timeAfter(version, now, 1)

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
