/*
 * Puts the current step of a battle into words for a screen reader, as a list of phrases. The step
 * comes first and the turning point last; in the firefight phase, activation details go in between
 * unless the battle is tracked manually.
 */
import { spokenActivation } from '@/battle/SpokenPlace'
import { tr } from '@/i18n/tr'
import { isManualTracking } from '@/prefs/trackingMode'
import { ourReady, theirReady } from '../../battle/firefight'
import { stepOf } from '../../battle/steps'
import type { KTBattle } from '../../lists/records'

/** The step of the turning point, as a screen reader says it. */
export function spokenPlace(battle: KTBattle): string[] {
  return [...stepNow(battle), tr('Turning Point {n}', { n: battle.tp })]
}

function stepNow(battle: KTBattle): string[] {
  // Manual tracking reads the phase stored in the battle, while otherwise `stepOf` works the step
  // out. A value without a case of its own is read as the strategy phase.
  switch (isManualTracking(battle) ? battle.phase : stepOf(battle)) {
    case 'setup':
      return [tr('Before the Battle')]
    case 'gambits':
      return [tr('Gambits')]
    case 'firefight':
      return [tr('Firefight Phase'), ...activationNow(battle)]
    case 'scoring':
      return [tr('End of the Turning Point')]
    default:
      return [tr('Strategy Phase')]
  }
}

function activationNow(battle: KTBattle): string[] {
  if (isManualTracking(battle)) return []
  return spokenActivation({
    active: battle.ops.find(({ uid }) => uid === battle.activeUid)?.name,
    turn: battle.turn === 'us' ? 'us' : 'them',
    ours: ourReady(battle).length,
    theirs: theirReady(battle),
  })
}
