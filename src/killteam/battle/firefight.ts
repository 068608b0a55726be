import { withFields } from '@/basics/fields'
import {
  type ActingSide,
  canUndo,
  countTheirActivation,
  currentTurn,
  hadActivated,
  passTurn,
  theirActivationsInRound,
  theirReadyCount,
  undoLast,
  withFallenEnemy,
  withLastFallenActivated,
  withoutLastFallen,
} from '@/battle/activations'
import { isManualTracking } from '@/prefs/trackingMode'
import type { KTOperative } from '../data/records'
import { categoryRulesOf, datacardRules, ktTeamRules } from '../data/rules'
import { ktOperative, ktTeam } from '../data/teams'
import { fxFitsOperative } from '../datasheets/effects'
import type { KTBattle, KTBattleOp, KTOrder } from '../lists/records'
import { ploysUsed } from './ruleState'

// Alternating activations, and the state of both sides' operatives.

export const enemyStanding = ({ enemyStart, enemyDown, enemyOthers = 0 }: KTBattle): number =>
  Math.max(0, enemyStart - enemyDown) + enemyOthers

/** How often an operative is activated in a turning point. */
function activationsOf(teamId: string, op: KTOperative | undefined): number {
  const rules = ktTeamRules(teamId)
  return rules && op && categoryRulesOf(rules, op).some(({ twice }) => twice) ? 2 : 1
}

/**
 * Number of enemy activations in a turning point with `standing` operatives left. Which ones fell isn't recorded: those
 * with two activations are assumed to fall last.
 */
function enemyActivations(battle: KTBattle, standing = enemyStanding(battle)): number {
  const { opponentTeamId = '' } = battle
  const twice = (ktTeam(opponentTeamId)?.operatives ?? []).reduce(
    (sum, op) => sum + (op.min ?? 0) * (activationsOf(opponentTeamId, op) - 1),
    0,
  )
  return standing + Math.min(standing, twice)
}

/** Whether some enemy operatives activate twice, so that there are more activations than operatives. */
export const someEnemiesActTwice = (battle: KTBattle): boolean =>
  enemyActivations(battle) > enemyStanding(battle)

export const theirActivationTotal = (battle: KTBattle): number =>
  theirActivationsInRound(battle, enemyActivations(battle))

export const theirReady = (battle: KTBattle): number => theirReadyCount(battle, theirActivationTotal(battle))

export const ourReady = ({ ops }: KTBattle): KTBattleOp[] =>
  ops.filter(({ out, expended }) => !out && !expended)

const ourActivationsOf = ({ teamId }: KTBattle, { opId }: KTBattleOp): number =>
  activationsOf(teamId, ktOperative(ktTeam(teamId), opId))

/** How many activations an operative that is ready still has. */
function activationsLeft(battle: KTBattle, op: KTBattleOp): number {
  const done = (battle.acted ?? []).filter((each) => each === op.uid).length
  return Math.max(1, ourActivationsOf(battle, op) - done)
}

/** The next activation of an operative that has more than one, as "2/2". */
export function nextActivationText(battle: KTBattle, op: KTBattleOp): string | undefined {
  const all = ourActivationsOf(battle, op)
  return all > 1 ? `${all + 1 - activationsLeft(battle, op)}/${all}` : undefined
}

export const ourActivations = (battle: KTBattle): number =>
  ourReady(battle).reduce((sum, op) => sum + activationsLeft(battle, op), 0)

export const allExpended = (battle: KTBattle): boolean => !ourReady(battle).length

export const firefightDone = (battle: KTBattle): boolean => allExpended(battle) && !theirReady(battle)

const modelsOf = (battle: KTBattle) => ({ ready: ourReady(battle), theirs: theirActivationTotal(battle) })

export const turnOf = (battle: KTBattle): ActingSide =>
  currentTurn(battle, battle.initiative, { ready: ourReady(battle), theirs: theirReady(battle) })

export const activate = (battle: KTBattle, uid: string): KTBattle => ({
  ...battle,
  activeUid: uid,
  turn: 'us',
})

/** Cancels the current activation; the operative stays ready. */
export const cancelActivation = (battle: KTBattle): KTBattle => withFields(battle, { activeUid: undefined })

export function endActivation(battle: KTBattle): KTBattle {
  const { activeUid } = battle
  if (activeUid === undefined) return battle
  const expended = changeOp(battle, activeUid, (op) => ({ ...op, expended: activationsLeft(battle, op) < 2 }))
  return passTurn(withFields(expended, { activeUid: undefined }), activeUid, modelsOf(expended))
}

export const theyActivated = (battle: KTBattle): KTBattle => countTheirActivation(battle, modelsOf(battle))

export const canUndoActivation = (battle: KTBattle): boolean => canUndo(battle, theirActivationTotal(battle))

/** Undoes the last activation. If it was one of ours, that operative is activating again. */
export const undoLastActivation = (battle: KTBattle): KTBattle =>
  undoLast(battle, modelsOf(battle), battle.initiative, (before, uid) =>
    activate(
      changeOp(before, uid, (op) => ({ ...op, expended: false })),
      uid,
    ),
  )

// ---- Our operatives ----

const changeOp = (
  battle: KTBattle,
  uid: string | undefined,
  change: (op: KTBattleOp) => KTBattleOp,
): KTBattle =>
  battle.ops.some((op) => op.uid === uid)
    ? { ...battle, ops: battle.ops.map((op) => (op.uid === uid ? change(op) : op)) }
    : battle

const between = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value))

/** Changes an operative's wounds by a number. Without any left, it is incapacitated. */
export const changeWounds = (battle: KTBattle, uid: string, by: number): KTBattle =>
  changeOp(battle, uid, (op) => {
    const wounds = between(op.wounds + by, 0, op.maxWounds)
    const { woundsBefore: _, ...rest } = op
    return { ...rest, wounds, out: wounds === 0 }
  })

/**
 * Marks an operative as incapacitated. If it is already marked, removes the mark and restores the wounds that it had
 * before, at least 1.
 */
export const toggleOut = (battle: KTBattle, uid: string): KTBattle =>
  changeOp(battle, uid, ({ woundsBefore, ...op }) =>
    op.out
      ? { ...op, out: false, wounds: Math.max(1, woundsBefore ?? op.wounds) }
      : { ...op, out: true, wounds: 0, woundsBefore: op.wounds },
  )

/** Gives an operative the datacard of another form, unless the wounds it has lost would incapacitate that form. */
export function changeOperativeForm(battle: KTBattle, uid: string, form: KTOperative): KTBattle {
  return changeOp(battle, uid, (op) => {
    const wounds = form.wounds - (op.maxWounds - op.wounds)
    if (op.out || wounds < 1) return op
    const isNamed = op.name !== ktOperative(ktTeam(battle.teamId), op.opId)?.name
    return { ...op, opId: form.id, name: isNamed ? op.name : form.name, maxWounds: form.wounds, wounds }
  })
}

export const setOrder = (battle: KTBattle, uid: string, order: KTOrder): KTBattle =>
  changeOp(battle, uid, (op) => ({ ...op, order }))

export const toggleExpended = (battle: KTBattle, uid: string): KTBattle =>
  changeOp(battle, uid, (op) => ({ ...op, expended: !op.expended }))

/** Sets a mark on an operative. Without a value, removes the mark. */
export const setMark = (battle: KTBattle, uid: string, name: string, value?: string): KTBattle =>
  changeOp(battle, uid, (op) => {
    const { [name]: _, ...marks } = op.marks ?? {}
    return { ...op, marks: value === undefined ? marks : { ...marks, [name]: value } }
  })

export const APL_DELTA_MAX = 2

export const changeApl = (battle: KTBattle, uid: string, by: number): KTBattle =>
  changeOp(battle, uid, (op) => ({
    ...op,
    aplDelta: between((op.aplDelta ?? 0) + by, -APL_DELTA_MAX, APL_DELTA_MAX),
  }))

/** The exceptions that let an operative counteract. Ploys and equipment only count if they are in `taken`. */
function counteractRules(teamId: string, op: KTOperative | undefined, taken: readonly string[] = []) {
  const rules = ktTeamRules(teamId)
  if (!rules || !op) return []
  const chosen = [rules.strategy, rules.firefight, rules.equipment].flat()
  return [
    ...rules.rules,
    ...chosen.filter(({ name }) => taken.includes(name)),
    ...datacardRules(rules, op).ability,
  ]
    .flatMap(({ fx = [] }) => fx)
    .flatMap((fx) => (fx.counteract && fxFitsOperative(fx, op) ? fx.counteract : []))
}

export function canCounteract(battle: KTBattle, { opId, out, expended, order }: KTBattleOp): boolean {
  if (out) return false
  const { teamId, equipment } = battle
  const rules = counteractRules(teamId, ktOperative(ktTeam(teamId), opId), [
    ...ploysUsed(battle),
    ...equipment,
  ])
  if (rules.includes('ready')) return true
  const isTime = expended && allExpended(battle) && theirReady(battle) > 0
  return isTime && (order === 'engage' || rules.length > 0)
}

/**
 * Whether some enemy operatives can counteract on a Conceal order. Their ploys and equipment aren't tracked, so they
 * don't count.
 */
export const enemyCounteractsConcealed = ({ opponentTeamId = '' }: KTBattle): boolean =>
  (ktTeam(opponentTeamId)?.operatives ?? []).some((op) => counteractRules(opponentTeamId, op).length > 0)

export const toggleCounteract = (battle: KTBattle, uid: string): KTBattle =>
  changeOp(battle, uid, (op) =>
    op.counteracted || canCounteract(battle, op) ? { ...op, counteracted: !op.counteracted } : op,
  )

// ---- The enemy ----

export const ENEMIES_MAX = 30

/** Whether an enemy that falls now had already activated; undefined if only the player can tell. */
export function fallingEnemyHadActivated(battle: KTBattle): boolean | undefined {
  if (isManualTracking(battle) || battle.phase === 'strategy') return false
  const turn = battle.activeUid === undefined ? turnOf(battle) : 'us'
  return hadActivated(battle, enemyActivations(battle), turn)
}

/** Records the fall of an enemy that counts for the kill op. */
export const recordEnemyFall = (battle: KTBattle): KTBattle =>
  battle.enemyDown < battle.enemyStart
    ? { ...withFallenEnemy(battle, fallingEnemyHadActivated(battle)), enemyDown: battle.enemyDown + 1 }
    : battle

/** Takes `left` activations from the enemy: those that its last fallen operative can no longer use. */
export const withLostActivations =
  (left: number) =>
  (battle: KTBattle): KTBattle => {
    const before = enemyActivations(battle, enemyStanding(battle) + 1)
    return withLastFallenActivated(battle, before - left - enemyActivations(battle))
  }

/** Undoes the last casualty, which was recorded by mistake. */
export const undoEnemyFall = (battle: KTBattle): KTBattle => ({
  ...withoutLastFallen(battle),
  enemyDown: Math.max(0, battle.enemyDown - 1),
})

/** Records the fall of an enemy that doesn't count for the kill op. */
export function recordFallOutsideKillOp(battle: KTBattle): KTBattle {
  const { enemyOthers, othersDown = 0 } = battle
  if (!enemyOthers) return battle
  const fallen = withFallenEnemy(battle, fallingEnemyHadActivated(battle))
  return { ...fallen, enemyOthers: enemyOthers - 1, othersDown: othersDown + 1 }
}

/**
 * Brings back a fallen enemy that doesn't count for the kill op. If none has fallen, adds one that was missing from the
 * setup.
 */
export function addEnemyOutsideKillOp(battle: KTBattle): KTBattle {
  const { enemyOthers = 0, othersDown } = battle
  const before = othersDown ? { ...withoutLastFallen(battle), othersDown: othersDown - 1 } : battle
  return { ...before, enemyOthers: enemyOthers + 1 }
}

export function setEnemyStart(battle: KTBattle, count: number): KTBattle {
  const enemyStart = between(count, 1, ENEMIES_MAX)
  return { ...battle, enemyStart, enemyDown: Math.min(battle.enemyDown, enemyStart) }
}
