/*
 * Puts the state of a battle into a list of short texts for the announcer, the step first and the
 * round last. With manual tracking the round is all there is to say.
 */
import { activationAnnouncement } from '@/battle/BattleStepAnnouncer'
import { tr } from '@/i18n/tr'
import { isManualTracking } from '@/prefs/trackingMode'
import type { FightersById } from '../../battle/crew'
import { activeFighter, ourToActivate, stepOf, theirToActivate, turnOf } from '../../battle/rounds'
import { fighterName } from '../../lists/gang'
import type { NecroBattle } from '../../lists/records'

/** The step of the round, as a screen reader says it. */
export function battleStepAnnouncement(battle: NecroBattle, fighters: FightersById): string[] {
  const round = tr('Round {n}', { n: battle.round })
  // The priority step of round 2 gives "Priority Phase", "Round 2"; with manual tracking just
  // "Round 2".
  return isManualTracking(battle) ? [round] : [...stepNow(battle, fighters), round]
}

/**
 * Only the action step adds more: the active fighter's name, or undefined if there is none, whose
 * turn it is and how many are left on each side.
 */
function stepNow(battle: NecroBattle, fighters: FightersById): string[] {
  const active = activeFighter(battle, fighters)
  switch (stepOf(battle)) {
    case 'setup':
      return [tr('Before the Battle')]
    case 'priority':
      return [tr('Priority Phase')]
    case 'action':
      return [
        tr('Action Phase'),
        ...activationAnnouncement({
          active: active && fighterName(active),
          turn: turnOf(battle, fighters),
          ours: ourToActivate(battle, fighters).length,
          theirs: theirToActivate(battle),
        }),
      ]
    default:
      return [tr('End Phase')]
  }
}
