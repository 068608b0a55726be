/*
 * Ties the shared moment sheet to the gang store, using the fighters of the battle's own gang.
 */
import { type Popup, type ReachOf, useMomentSheet } from '@/battle/useMomentSheet'
import { fightersById } from '../../battle/crew'
import { reach } from '../../battle/moments'
import type { NecroMoment, NecroReminder } from '../../battle/reminders'
import { gangs } from '../../lists/gangs'
import type { NecroBattle } from '../../lists/records'

export type Reach = ReachOf<NecroBattle, NecroMoment>
export type NecroPopup = Popup<NecroMoment, NecroReminder>

/**
 * If the store has no gang under the battle's gangId, the moment is reached with no fighters.
 */
export const useMoments = () =>
  useMomentSheet(gangs, (before: NecroBattle, change, moment: NecroMoment, fighterId) =>
    reach(before, change, moment, fightersById(gangs.get(before.gangId)?.fighters ?? []), fighterId),
  )
