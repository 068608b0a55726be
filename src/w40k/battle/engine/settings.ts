import { isManualTracking, type TrackingMode, trackingForSession } from '@/prefs/trackingMode'
import { dealAfterSwitch } from '../rules/cards/secondaryDeck'
import { applySessionPatch } from '../rules/sessionPatch'
import type { Battle, Change } from './battle'

/** What can be switched while the battle runs. */
export const settingOperations = {
  setTracking({ session }: Battle, mode: TrackingMode): Change {
    if (isManualTracking(session) === (mode === 'manual')) return undefined
    // By hand, the player enters also what has fallen due.
    const patch = { tracking: trackingForSession(mode), unaskedFrom: undefined }
    return { ...patch, ...dealAfterSwitch(session, applySessionPatch(session, patch)) }
  },
  setBattlePoints: (_: Battle, on: boolean): Change => ({ battlePoints: on || undefined }),
}
