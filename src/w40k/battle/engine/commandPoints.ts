import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { isManualTracking } from '@/prefs/trackingMode'
import type { PhaseTrigger } from '../force'
import { bonusUsed, cpTotal, pushCp, undoEntry } from '../rules/ledger'
import { type Battle, type BattleChange, isLinked, ledgerPatch } from './battle'
import { isCardMove, reverseDiscard, reverseNewOrders } from './discards'
import { canMarkDestroyed } from './losses'

// Command points that players gain from abilities or adjust by hand, and how ledger entries are undone.

/**
 * The side that pays or gains command points: the one whose turn it is, or the other one for a reaction. On a linked
 * phone, always its own player.
 */
export function payingSide(
  { session }: Battle,
  reactive = false,
  { activeTurn }: { activeTurn: Side } = session,
): Side {
  if (isLinked(session)) return 'me'
  return reactive ? flip(activeTurn) : activeTurn
}

function gainBonus(battle: Battle, side: Side, reason: string, amount = 0): BattleChange {
  const { cpLog, round } = battle.session
  if (amount <= 0 || bonusUsed(cpLog, side, round)) return undefined
  return ledgerPatch(battle, pushCp(cpLog, { side, delta: amount, reason, kind: 'ability', round }))
}

const activateCpAbility = (
  battle: Battle,
  { name, amount }: Pick<PhaseTrigger, 'name' | 'amount'>,
  reactive = false,
): BattleChange => gainBonus(battle, payingSide(battle, reactive), name, amount)

const claimAbilityCp = (battle: Battle, reason: string, amount: number): BattleChange =>
  gainBonus(battle, 'me', reason, amount)

/**
 * Adjusts a side's command points by hand. `asked`: an earlier round to adjust, which also changes the points held
 * since then.
 */
function adjustCp(battle: Battle, side: Side, step: number, asked?: number): BattleChange {
  const { session } = battle
  const { cpLog, round: now, activeTurn: turn, phase } = session
  if (!step || !canMarkDestroyed(battle, side) || (step < 0 && cpTotal(cpLog, side) <= 0)) return undefined
  const round = asked !== undefined && asked >= 1 && asked < now ? asked : now
  const reason = step > 0 ? 'Adjusted +' : 'Adjusted −'
  // Leave out the turn and phase for an earlier round, and with manual tracking, which has no phases.
  const moment = round === now && !isManualTracking(session) && { turn, phase }
  return ledgerPatch(battle, pushCp(cpLog, { side, delta: step, reason, kind: 'manual', round, ...moment }))
}

/** Undoes or redoes an entry. An entry that moved cards is undone together with that move, and can't be redone. */
export function undoCp(battle: Battle, id: string): BattleChange {
  const { cpLog, round } = battle.session
  const entryOf = (wanted: string | undefined) => cpLog.find((entry) => entry.id === wanted)
  const entry = entryOf(id)
  const undone = entry?.kind === 'undo' ? entryOf(entry.refId) : undefined
  if (entry && isCardMove(entry))
    return entry.kind === 'discard' ? reverseDiscard(battle, entry) : reverseNewOrders(battle, id)
  if (undone && isCardMove(undone)) return undefined
  const ledger = undoEntry(cpLog, id, round)
  return ledger && ledgerPatch(battle, ledger)
}

export const commandPointOperations = { activateCpAbility, claimAbilityCp, adjustCp, undoCp }
