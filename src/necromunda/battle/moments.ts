import { wasSeen, withSeen } from '@/battle/seenMoments'
import { trk } from '@/i18n/tr'
import { isManualTracking } from '@/prefs/trackingMode'
import type { NecroBattle } from '../lists/records'
import type { Fighters } from './crew'
import { type NecroMoment, type NecroReminder, remindersAt } from './reminders'

/** The moments that a battle passes through, with the titles of their reminders. */
export const MOMENT_TITLES: Readonly<Record<NecroMoment, string>> = {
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

export interface ReachedMoment {
  battle: NecroBattle
  /** What comes up by itself; nothing when it has before, or when the battle is tracked by hand. */
  reminders?: NecroReminder[]
}

/** The battle once a change has brought it to a moment, of one fighter if given, and what then comes up. */
export function reach(
  before: NecroBattle,
  change: (battle: NecroBattle) => NecroBattle,
  moment: NecroMoment,
  fighters: Fighters,
  fighterId?: string,
): ReachedMoment {
  const battle = change(before)
  const key = fighterId === undefined ? moment : `${moment}:${fighterId}`
  if (isManualTracking(battle) || wasSeen(battle.seen, battle.round, key)) return { battle }
  // How an activation began is known until it has ended.
  const source = moment === 'activation-end' ? before : battle
  const reminders = remindersAt(moment, source, fighters, fighterId).filter(({ quiet }) => !quiet)
  if (!reminders.length) return { battle }
  return { battle: { ...battle, seen: withSeen(battle.seen, battle.round, key) }, reminders }
}
