import { isManualTracking, type TrackingMode, trackingForSession } from '@/prefs/trackingMode'
import { dealAfterSwitch } from '../rules/cards/secondaryDeck'
import { applySessionPatch } from '../rules/sessionPatch'
import type { Battle, Change } from './battle'

/** Settings that can be changed during the battle. */
export const settingOperations = {
  setTracking({ session }: Battle, mode: TrackingMode): Change {
    if (isManualTracking(session) === (mode === 'manual')) return undefined
    // With manual tracking, the player also enters whatever the tracker still had to ask for.
    const patch = { tracking: trackingForSession(mode), unaskedFrom: undefined }
    return { ...patch, ...dealAfterSwitch(session, applySessionPatch(session, patch)) }
  },
  setBattlePoints: (_: Battle, on: boolean): Change => ({ battlePoints: on || undefined }),
}
