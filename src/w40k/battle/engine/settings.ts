import { isManualTracking, type TrackingMode, trackingForSession } from '@/prefs/trackingMode'
import { dealAfterSwitchToAppDeck } from '../rules/cards/secondaryDeck'
import { applySessionPatch } from '../rules/sessionPatch'
import type { Battle, BattleChange } from './battle'

/** Settings that can be changed during the battle. */
export const settingOperations = {
  setTracking({ session }: Battle, mode: TrackingMode): BattleChange {
    if (isManualTracking(session) === (mode === 'manual')) return undefined
    // Forget which scores the tracker still had to ask for: with manual tracking, the player enters them unasked.
    const patch = { tracking: trackingForSession(mode), unaskedFrom: undefined }
    return { ...patch, ...dealAfterSwitchToAppDeck(session, applySessionPatch(session, patch)) }
  },
  setBattlePoints: (_: Battle, on: boolean): BattleChange => ({ battlePoints: on || undefined }),
}
