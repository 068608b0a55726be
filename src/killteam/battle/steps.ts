import { withFields } from '@/basics/fields'
import { withLaterFallenEnemies } from '@/battle/activations'
import { isManualTracking } from '@/prefs/trackingMode'
import { TURNING_POINTS } from '../data/game'
import {
  KT_BATTLE_STEPS,
  type KTBattle,
  type KTBattleOp,
  type KTBattleStep,
  type TurningPointEnd,
} from '../lists/records'
import { canUndoActivation, firefightDone, undoLastActivation } from './firefight'
import { undoInitiative } from './initiative'
import { choicesAfterTurningPoint, undoPloys } from './ruleState'

// Moves a battle from step to step, and from one turning point to the next.

export const isLastTurningPoint = ({ tp }: KTBattle): boolean => tp >= TURNING_POINTS

/** The current step; inferred from the phase for a battle without steps. */
export const stepOf = ({ step, phase }: KTBattle): KTBattleStep =>
  step ?? (phase === 'firefight' ? 'firefight' : 'initiative')

/**
 * Whether one of our operatives can begin its activation. It needn't be our turn, because of rules such as Group
 * Activation.
 */
export const mayActivate = (battle: KTBattle, { out, expended }: KTBattleOp): boolean =>
  !isManualTracking(battle) &&
  stepOf(battle) === 'firefight' &&
  battle.activeUid === undefined &&
  !out &&
  !expended

/** The step after this one. The last one leads to a new turning point. */
const stepAfter = (step: KTBattleStep): KTBattleStep =>
  KT_BATTLE_STEPS[KT_BATTLE_STEPS.indexOf(step) + 1] ?? 'initiative'

export const leaveStep =
  (step: KTBattleStep) =>
  (battle: KTBattle): KTBattle => ({ ...battle, step: stepAfter(step) })

/** Starts the firefight phase; does nothing until a side has the initiative. */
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
    acted: [],
  })
}

/** When a turning point is undone, clears the fields that had no value before it. */
const CLEARED_FIELDS: { [K in keyof TurningPointEnd & keyof KTBattle]: undefined } = {
  lastInitiative: undefined,
  ready: undefined,
  rollOff: undefined,
  ploys: undefined,
  spent: undefined,
  choices: undefined,
  theirActivations: undefined,
  theirFallen: undefined,
  acted: undefined,
  seen: undefined,
}

/** Ends the turning point. Operatives stay expended until the next ready step. */
export function endTurningPoint(battle: KTBattle): KTBattle {
  if (isLastTurningPoint(battle)) return battle
  const { ops, cards, lastInitiative, ready, rollOff, ploys, spent = {}, choices = {} } = battle
  const { theirActivations, theirFallen, acted, seen } = battle
  const uidsOf = (state: 'expended' | 'counteracted') => ops.flatMap((op) => (op[state] ? op.uid : []))
  return withFields(battle, {
    lastTp: withFields({
      lastInitiative,
      ready,
      rollOff,
      ploys,
      spent,
      choices,
      dealt: cards?.dealt,
      theirActivations,
      theirFallen,
      acted,
      seen,
      expended: uidsOf('expended'),
      counteracted: uidsOf('counteracted'),
    }),
    choices: choicesAfterTurningPoint(battle),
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

function undoTurningPoint(battle: KTBattle): KTBattle {
  const { lastTp, ...begun } = battle
  if (!lastTp) return battle
  const { expended, counteracted, dealt, ...ended } = lastTp
  const before = undoInitiative(undoPloys(begun))
  const goesOn = withFields(before, {
    ...CLEARED_FIELDS,
    // `ended` lacks `spent` and `choices` if an earlier version of the app ended the turning point.
    spent: battle.spent,
    choices: battle.choices,
    ...ended,
    tp: battle.tp - 1,
    phase: 'firefight',
    step: isManualTracking(battle) ? undefined : 'scoring',
    initiative: battle.lastInitiative ?? null,
    cards: before.cards && withFields({ ...before.cards, dealt }),
    ops: before.ops.map((op) => ({
      ...op,
      expended: expended.includes(op.uid),
      counteracted: counteracted.includes(op.uid),
    })),
  })
  return withLaterFallenEnemies(goesOn, battle)
}

/**
 * Takes the battle one step back: undoes the last activation, otherwise the step or turning point that was begun too
 * early. Everything else recorded since stays. Returns the same object if there is nothing to undo.
 */
export function undoLastStep(battle: KTBattle): KTBattle {
  const isManual = isManualTracking(battle)
  const backTo = (step: KTBattleStep, more?: Partial<KTBattle>): KTBattle =>
    isManual ? { ...battle, ...more } : { ...battle, ...more, step }
  switch (stepOf(battle)) {
    case 'setup':
      return battle
    case 'initiative':
      if (battle.tp > 1) return undoTurningPoint(battle)
      return isManual ? battle : backTo('setup')
    case 'gambits':
      return backTo('initiative')
    case 'firefight':
      if (canUndoActivation(battle)) return undoLastActivation(battle)
      return battle.ops.some(({ expended }) => expended) ? battle : backTo('gambits', { phase: 'strategy' })
    case 'scoring':
      return firefightDone(battle) ? backTo('firefight') : battle
  }
}
