import { withFields } from '@/basics/fields'
import { isManualTracking } from '@/prefs/trackingMode'
import { TURNING_POINTS } from '../data/game'
import { KT_STEPS, type KTBattle, type KTStep } from '../lists/records'
import { canUndoLast, firefightDone, undoLastActivation } from './firefight'

/** The way through a turning point, and from one to the next. */

export const isLastTurningPoint = ({ tp }: KTBattle): boolean => tp >= TURNING_POINTS

/** Where the battle stands under automatic tracking. */
export const stepOf = ({ step, phase }: KTBattle): KTStep =>
  step ?? (phase === 'firefight' ? 'firefight' : 'initiative')

/** After the last one, a new turning point begins. */
const stepAfter = (step: KTStep): KTStep => KT_STEPS[KT_STEPS.indexOf(step) + 1] ?? 'initiative'

export const leaveStep =
  (step: KTStep) =>
  (battle: KTBattle): KTBattle => ({ ...battle, step: stepAfter(step) })

/** Needs somebody with the initiative. */
export function startFirefight(battle: KTBattle): KTBattle {
  if (!battle.initiative) return battle
  if (isManualTracking(battle)) return { ...battle, phase: 'firefight' }
  return withFields(battle, {
    phase: 'firefight',
    step: stepAfter('gambits'),
    turn: battle.initiative,
    activeUid: undefined,
    theirActivations: 0,
    theirFallen: undefined,
    acted: undefined,
  })
}

/** Operatives stay expended until the next ready step. */
export function endTurningPoint(battle: KTBattle): KTBattle {
  if (isLastTurningPoint(battle)) return battle
  return withFields(battle, {
    tp: battle.tp + 1,
    phase: 'strategy',
    lastInitiative: battle.initiative ?? battle.lastInitiative,
    initiative: null,
    step: isManualTracking(battle) ? battle.step : stepAfter('scoring'),
    turn: undefined,
    activeUid: undefined,
    theirActivations: 0,
    theirFallen: undefined,
    acted: undefined,
    seen: [],
  })
}

/**
 * Takes back what was last said of the course of the battle: an activation, else the step that was begun too early. What
 * was noted since stays. The very same battle where there is nothing to take back.
 */
export function takeBack(battle: KTBattle): KTBattle {
  const { tp, initiative, lastInitiative = null } = battle
  const isManual = isManualTracking(battle)
  const backTo = (step: KTStep, more?: Partial<KTBattle>): KTBattle =>
    isManual ? { ...battle, ...more } : { ...battle, ...more, step }
  switch (stepOf(battle)) {
    case 'setup':
      return battle
    case 'initiative':
      // From then on everybody is ready again.
      if (initiative) return battle
      if (tp > 1) return backTo('scoring', { tp: tp - 1, phase: 'firefight', initiative: lastInitiative })
      return isManual ? battle : backTo('setup')
    case 'gambits':
      return backTo('initiative')
    case 'firefight':
      if (canUndoLast(battle)) return undoLastActivation(battle)
      return battle.ops.some(({ expended }) => expended) ? battle : backTo('gambits', { phase: 'strategy' })
    case 'scoring':
      return firefightDone(battle) ? backTo('firefight') : battle
  }
}
