/*
 * Builds the phrases that announce where a battle stands: the name of the step, then the state of
 * the activations during the firefight, then the turning point. Outside the firefight there are
 * just the first and the last.
 */
import { activationAnnouncement } from '@/battle/BattleStepAnnouncer'
import { tr, trk } from '@/i18n/tr'
import { isManualTracking } from '@/prefs/trackingMode'
import { ourActivations, theirReady, turnOf } from '../../battle/firefight'
import { stepOf } from '../../battle/steps'
import type { KTBattle, KTBattleStep } from '../../lists/records'

/**
 * `tr` is applied to these when an announcement is built, not when the module loads.
 */
const STEP_NAMES: Readonly<Record<KTBattleStep, string>> = {
  setup: trk('Before the Battle'),
  initiative: trk('Strategy Phase'),
  gambits: trk('Gambits'),
  firefight: trk('Firefight Phase'),
  scoring: trk('End of the Turning Point'),
}

/** The step of the turning point, as a screen reader says it. */
export function battleStepAnnouncement(battle: KTBattle): string[] {
  // With manual tracking, a battle has phases but no steps.
  const step = stepOf(isManualTracking(battle) ? { ...battle, step: undefined } : battle)
  const activation = step === 'firefight' ? activationNow(battle) : []
  return [tr(STEP_NAMES[step]), ...activation, tr('Turning Point {n}', { n: battle.tp })]
}

function activationNow(battle: KTBattle): string[] {
  // Turn and ready counts are left out with manual tracking, even if `stepOf` answers `firefight`.
  if (isManualTracking(battle)) return []
  return activationAnnouncement({
    active: battle.ops.find(({ uid }) => uid === battle.activeUid)?.name,
    turn: turnOf(battle),
    ours: ourActivations(battle),
    theirs: theirReady(battle),
  })
}
