/*
 * Chooses and recognises how a battle is tracked. Only the exact text "manual" makes a battle
 * manual; a missing or unknown mode counts as automatic.
 */
import { trk } from '@/i18n/tr'

export type TrackingMode = 'automatic' | 'manual'

export const DEFAULT_TRACKING: TrackingMode = 'automatic'
export const TRACKING_LABEL: Record<TrackingMode, string> = {
  automatic: trk('Automatic'),
  manual: trk('Manual'),
}

/** A battle, which stores its tracking mode only if it is tracked by hand. */
export interface TrackedBattle {
  tracking?: string
}

export const isTrackingMode = (value: unknown): value is TrackingMode =>
  value === 'automatic' || value === 'manual'

/**
 * An invalid draft yields to the preference, then to the default: (undefined, 'manual') gives
 * "manual", ('x', null) gives "automatic".
 */
export function trackingToOffer(draft: unknown, preferred: unknown): TrackingMode {
  if (isTrackingMode(draft)) return draft
  return isTrackingMode(preferred) ? preferred : DEFAULT_TRACKING
}

export const trackingForSession = (mode: unknown): 'manual' | undefined =>
  mode === 'manual' ? 'manual' : undefined

export const isManualTracking = (battle: TrackedBattle | null | undefined): boolean =>
  battle?.tracking === 'manual'
