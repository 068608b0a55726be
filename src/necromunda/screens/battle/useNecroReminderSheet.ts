/*
 * Connects the shared reminder sheet to the gang store. To find the moments that a battle change
 * reaches, it looks up the fighters of that battle's gang, or uses an empty crew when the store
 * doesn't have the gang.
 */
import { type ReachMomentOf, type ReminderPopup, useReminderSheet } from '@/battle/useReminderSheet'
import { fightersById } from '../../battle/crew'
import { reach } from '../../battle/moments'
import type { NecroBattleMoment, NecroReminder } from '../../battle/reminders'
import { gangs } from '../../lists/gangs'
import type { NecroBattle } from '../../lists/records'

export type ReachMoment = ReachMomentOf<NecroBattle, NecroBattleMoment>
export type NecroPopup = ReminderPopup<NecroBattleMoment, NecroReminder>

export const useNecroReminderSheet = () =>
  useReminderSheet(gangs, (before: NecroBattle, change, moment: NecroBattleMoment, fighterId) =>
    reach(before, change, moment, fightersById(gangs.get(before.gangId)?.fighters ?? []), fighterId),
  )
