import { wasSeen, withSeenMoment } from '@/battle/seenMoments'
import { trk } from '@/i18n/tr'
import { isManualTracking } from '@/prefs/trackingMode'
import type { NecroBattle } from '../lists/records'
import type { FightersById } from './crew'
import { type NecroBattleMoment, type NecroReminder, remindersAt } from './reminders'

/** The moments that a battle passes through, with the titles of their reminders. */
export const MOMENT_TITLES: Readonly<Record<NecroBattleMoment, string>> = {
  setup: trk('Before the Battle'),
  priority: trk('Priority Phase'),
  activation: trk('Activation'),
  shoot: trk('Shooting'),
  fight: trk('Close Combat'),
  defend: trk('When Attacked'),
  'activation-end': trk('End of Activation'),
  casualty: trk('Out of Action'),
  enemy: trk('Their Activation'),
  end: trk('End Phase'),
  after: trk('After the Battle'),
}

export interface BattleWithReminders {
  battle: NecroBattle
  /** Reminders to show automatically. Missing if they were already shown this round, or with manual tracking. */
  reminders?: NecroReminder[]
}

/**
 * Applies a change that leads to a moment of the battle, such as the End Phase or a fighter's activation, and finds the
 * reminders to show then.
 */
export function reach(
  before: NecroBattle,
  change: (battle: NecroBattle) => NecroBattle,
  moment: NecroBattleMoment,
  fighters: FightersById,
  fighterId?: string,
): BattleWithReminders {
  const battle = change(before)
  const key = fighterId === undefined ? moment : `${moment}:${fighterId}`
  if (isManualTracking(battle) || wasSeen(battle.seen, battle.round, key)) return { battle }
  // Reminders at the end of an activation depend on the fighter's status when it began. Ending the activation has
  // deleted that status, so use the battle as it was before.
  const source = moment === 'activation-end' ? before : battle
  const reminders = remindersAt(moment, source, fighters, fighterId).filter(({ quiet }) => !quiet)
  if (!reminders.length) return { battle }
  return { battle: { ...battle, seen: withSeenMoment(battle.seen, battle.round, key) }, reminders }
}
