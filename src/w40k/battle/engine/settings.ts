import { isManualTracking, type TrackingMode, trackingForSession } from '@/prefs/trackingMode'
import { dealAfterSwitch } from '../rules/secondaryDeck'
import { applySessionPatch } from '../rules/sessionPatch'
import type { Battle, Change } from './battle'

/** What can be switched while the battle runs. */
export const settingOperations = {
  setTracking({ session }: Battle, mode: TrackingMode): Change {
    if (isManualTracking(session) === (mode === 'manual')) return undefined
    const patch = { tracking: trackingForSession(mode) }
    return { ...patch, ...dealAfterSwitch(session, applySessionPatch(session, patch)) }
  },
  setBattlePoints: (_: Battle, on: boolean): Change => ({ battlePoints: on || undefined }),
}
