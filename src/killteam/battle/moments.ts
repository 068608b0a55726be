import { withFields } from '@/basics/fields'
import { memoize } from '@/basics/memoize'
import { wasSeen, withSeenMoment } from '@/battle/seenMoments'
import { trk } from '@/i18n/tr'
import { isManualTracking } from '@/prefs/trackingMode'
import { ktRulesData, ktTeamRules } from '../data/rules'
import { ktTeam } from '../data/teams'
import type { KTBattle } from '../lists/records'
import { type KTMoment, type KTReminder, type KTReminderContext, remindersAt } from './reminders'
import { choicesInEffect, ploysUsed, spentNow } from './ruleState'

/** The moments that a battle passes through, with the titles of their reminders. */
export const MOMENT_TITLES = {
  setup: trk('Before the Battle'),
  initiative: trk('Initiative'),
  ready: trk('Ready Step'),
  gambits: trk('Gambits'),
  'firefight-start': trk('Start of the Firefight Phase'),
  activation: trk('Activation'),
  enemy: trk('Their Activation'),
  counteract: trk('Counteract'),
  incapacitated: trk('Incapacitated'),
  'firefight-end': trk('End of the Firefight Phase'),
  'tp-end': trk('End of the Turning Point'),
} satisfies Partial<Record<KTMoment, string>>

export type BattleMoment = keyof typeof MOMENT_TITLES

const contextOf = memoize((battle: KTBattle): KTReminderContext | undefined => {
  const team = ktTeam(battle.teamId)
  return (
    team && {
      team,
      rules: ktTeamRules(team.id),
      standing: battle.ops.filter(({ out }) => !out),
      equipment: battle.equipment,
      universal: ktRulesData().universal,
      spent: spentNow(battle),
      ploysUsed: ploysUsed(battle),
      choices: choicesInEffect(battle) ?? {},
    }
  )
})

/** The reminders for a moment of the battle. With `opId`, those from datacards are limited to that datacard. */
export function remindersNow(battle: KTBattle, moment: KTMoment, opId?: string): KTReminder[] {
  const context = contextOf(battle)
  return context ? remindersAt(moment, context, opId) : []
}

/** Updates reminders that are already shown: marks the rules and ploys that have been used since. */
export function markUsedReminders(reminders: readonly KTReminder[], battle: KTBattle): KTReminder[] {
  const spent = spentNow(battle)
  const used = ploysUsed(battle)
  return reminders.map((reminder) => {
    const { key, name, cost, limit } = reminder
    const isSpent = cost === undefined ? limit && Object.hasOwn(spent, key) : used.includes(name)
    return withFields(reminder, { spent: isSpent ? true : undefined })
  })
}

export interface BattleWithReminders {
  battle: KTBattle
  /**
   * Reminders to show automatically. Missing if they were already shown this turning point, or with manual tracking.
   */
  reminders?: KTReminder[]
}

/** Applies a change to the battle, and finds the reminders to show then, such as those for an activation. */
export function reach(
  before: KTBattle,
  change: (battle: KTBattle) => KTBattle,
  moment: BattleMoment,
  opId?: string,
): BattleWithReminders {
  const battle = change(before)
  const key = opId === undefined ? moment : `${moment}:${opId}`
  if (isManualTracking(battle) || wasSeen(battle.seen, battle.tp, key)) return { battle }
  // Use the battle before the fall, since it still includes the fallen operative's rules.
  const source = moment === 'incapacitated' ? before : battle
  const reminders = remindersNow(source, moment, opId)
  if (!reminders.length) return { battle }
  return { battle: { ...battle, seen: withSeenMoment(battle.seen, battle.tp, key) }, reminders }
}
