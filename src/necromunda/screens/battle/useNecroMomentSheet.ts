/*
 * Supplies the shared moment sheet with the gang store and with the function that works out a
 * moment.
 */
import { type MomentPopup, type ReachMomentOf, useMomentSheet } from '@/battle/useMomentSheet'
import { fightersById } from '../../battle/crew'
import { reach } from '../../battle/moments'
import type { NecroMoment, NecroReminder } from '../../battle/reminders'
import { gangs } from '../../lists/gangs'
import type { NecroBattle } from '../../lists/records'

export type ReachMoment = ReachMomentOf<NecroBattle, NecroMoment>
export type NecroPopup = MomentPopup<NecroMoment, NecroReminder>

/**
 * The gang is read when the callback runs, not when the hook does, so fighters edited since the
 * last render are taken into account.
 */
export const useNecroMomentSheet = () =>
  useMomentSheet(gangs, (before: NecroBattle, change, moment: NecroMoment, fighterId) =>
    reach(before, change, moment, fightersById(gangs.get(before.gangId)?.fighters ?? []), fighterId),
  )
