/*
 * Runs the shared moment sheet on the Kill Team roster store and `reach`, with the generic types
 * fixed to match.
 */
import { type Popup, type ReachOf, useMomentSheet } from '@/battle/useMomentSheet'
import { type BattleMoment, reach } from '../../battle/moments'
import type { KTReminder } from '../../battle/reminders'
import type { KTBattle } from '../../lists/records'
import { rosters } from '../../lists/rosters'

export type Reach = ReachOf<KTBattle, BattleMoment>
export type KTPopup = Popup<BattleMoment, KTReminder>

export const useMoments = () => useMomentSheet(rosters, reach)
