// Tells how many other phones are present on a channel, and pauses presence tracking if it has broken the channel.

/** A phone that has sent nothing for this long sends a heartbeat. */
export const BEACON_MS = 15_000
/** A phone counts as present if it was last heard less than this ago. */
export const PEER_TTL_MS = 40_000
export const TRACK_KILL_WINDOW_MS = 8000
export const TRACK_PAUSE_MS = 30 * 60_000

let pausedUntil = 0

export const presenceTrackAllowed = (now = Date.now()): boolean => now >= pausedUntil

/** If the channel fails soon after presence tracking, pauses the tracking and returns true. */
export function noteChannelFailure(lastTrack: number | undefined, now = Date.now()): boolean {
  const isToBlame = lastTrack !== undefined && now - lastTrack <= TRACK_KILL_WINDOW_MS
  if (isToBlame) pausedUntil = now + TRACK_PAUSE_MS
  return isToBlame
}

export function resetPresenceGuard(): void {
  pausedUntil = 0
}

/** Number of other phones that are present. `heard`: when each was last heard. */
export const livePeers = (heard: ReadonlyMap<string, number>, now = Date.now()): number =>
  [...heard.values()].filter((at) => now - at < PEER_TTL_MS).length
