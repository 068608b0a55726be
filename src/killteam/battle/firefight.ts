import { withFields } from '@/basics/fields'
import type { KTBattle, KTBattleOp, KTOrder, KTSideName } from '../lists/records'

/** Activations by turns, and what happens to our operatives. */

export const enemyStanding = ({ enemyStart, enemyDown }: KTBattle): number =>
  Math.max(0, enemyStart - enemyDown)

export const theirReady = (battle: KTBattle): number =>
  Math.max(0, enemyStanding(battle) - (battle.theirActivations ?? 0))

export const ourReady = ({ ops }: KTBattle): KTBattleOp[] =>
  ops.filter(({ out, expended }) => !out && !expended)

export const allExpended = (battle: KTBattle): boolean => !ourReady(battle).length

export const firefightDone = (battle: KTBattle): boolean => allExpended(battle) && !theirReady(battle)

/** Until somebody acts, what was picked before the battle can be picked otherwise. */
export const nobodyHasActed = ({ tp, ops, activeUid, theirActivations }: KTBattle): boolean =>
  tp === 1 && !activeUid && !theirActivations && !ops.some(({ expended }) => expended)

/** After an activation it is the other side's turn, as long as it has anybody left. */
function passTurn(battle: KTBattle, to: KTSideName): KTBattle {
  const left = { us: ourReady(battle).length > 0, them: theirReady(battle) > 0 }
  const order: KTSideName[] = to === 'us' ? ['us', 'them'] : ['them', 'us']
  return withFields(battle, { turn: order.find((side) => left[side]) })
}

export const activate = (battle: KTBattle, uid: string): KTBattle => ({
  ...battle,
  activeUid: uid,
  turn: 'us',
})

export const endActivation = (battle: KTBattle): KTBattle =>
  passTurn(
    withFields(
      changeOp(battle, battle.activeUid, (op) => ({ ...op, expended: true })),
      { activeUid: undefined },
    ),
    'them',
  )

export const theyActivated = (battle: KTBattle): KTBattle =>
  passTurn(
    {
      ...battle,
      theirActivations: Math.min((battle.theirActivations ?? 0) + 1, enemyStanding(battle)),
    },
    'us',
  )

export const undoTheyActivated = (battle: KTBattle): KTBattle => ({
  ...battle,
  theirActivations: Math.max(0, (battle.theirActivations ?? 0) - 1),
  turn: 'them',
})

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

/** Changes an operative's wounds by a number; without any left it is out. */
export const changeWounds = (battle: KTBattle, uid: string, by: number): KTBattle =>
  changeOp(battle, uid, (op) => {
    const wounds = between(op.wounds + by, 0, op.maxWounds)
    return { ...op, wounds, out: wounds === 0 }
  })

/** Who comes back does so with a wound at least. */
export const toggleOut = (battle: KTBattle, uid: string): KTBattle =>
  changeOp(battle, uid, (op) =>
    op.out ? { ...op, out: false, wounds: Math.max(1, op.wounds) } : { ...op, out: true, wounds: 0 },
  )

export const setOrder = (battle: KTBattle, uid: string, order: KTOrder): KTBattle =>
  changeOp(battle, uid, (op) => ({ ...op, order }))

export const toggleExpended = (battle: KTBattle, uid: string): KTBattle =>
  changeOp(battle, uid, (op) => ({ ...op, expended: !op.expended }))

/** Without a value the mark goes. */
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

export const canCounteract = (battle: KTBattle, { out, expended, order }: KTBattleOp): boolean =>
  !out && expended && order === 'engage' && allExpended(battle) && theirReady(battle) > 0

export const toggleCounteract = (battle: KTBattle, uid: string): KTBattle =>
  changeOp(battle, uid, (op) =>
    op.counteracted || canCounteract(battle, op) ? { ...op, counteracted: !op.counteracted } : op,
  )

// ---- The enemy ----

export const ENEMIES_MAX = 30

export const setEnemyDown = (battle: KTBattle, count: number): KTBattle => ({
  ...battle,
  enemyDown: between(count, 0, battle.enemyStart),
})

export function setEnemyStart(battle: KTBattle, count: number): KTBattle {
  const enemyStart = between(count, 1, ENEMIES_MAX)
  return { ...battle, enemyStart, enemyDown: Math.min(battle.enemyDown, enemyStart) }
}
