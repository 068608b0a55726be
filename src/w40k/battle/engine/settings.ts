import { isManualTracking, type TrackingMode, trackingForSession } from '@/prefs/trackingMode'
import type { Battle, Change } from './battle'

/** What can be switched while the battle runs. */
export const settingOperations = {
  setTracking: ({ session }: Battle, mode: TrackingMode): Change =>
    isManualTracking(session) === (mode === 'manual') ? undefined : { tracking: trackingForSession(mode) },
  setBattlePoints: (_: Battle, on: boolean): Change => ({ battlePoints: on || undefined }),
}
