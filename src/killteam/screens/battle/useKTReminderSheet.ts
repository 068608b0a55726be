/*
 * Ties the shared reminder sheet to the Kill Team roster store and its `reach`, and narrows the
 * shared generic types to this game's battles, moments and reminders.
 */
import { type ReachMomentOf, type ReminderPopup, useReminderSheet } from '@/battle/useReminderSheet'
import { type BattleMoment, reach } from '../../battle/moments'
import type { KTReminder } from '../../battle/reminders'
import type { KTBattle } from '../../lists/records'
import { rosters } from '../../lists/rosters'

export type ReachMoment = ReachMomentOf<KTBattle, BattleMoment>
export type KTReminderPopup = ReminderPopup<BattleMoment, KTReminder>

export const useKTReminderSheet = () => useReminderSheet(rosters, reach)
