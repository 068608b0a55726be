import { type MomentPopup, type ReachMomentOf, useMomentSheet } from '@/battle/useMomentSheet'
import { type BattleMoment, reach } from '../../battle/moments'
import type { KTReminder } from '../../battle/reminders'
import type { KTBattle } from '../../lists/records'
import { rosters } from '../../lists/rosters'

export type ReachMoment = ReachMomentOf<KTBattle, BattleMoment>
export type KTReminderPopup = MomentPopup<BattleMoment, KTReminder>

export const useKTReminderSheet = () => useMomentSheet(rosters, reach)
