import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { isManualTracking } from '@/prefs/trackingMode'
import type { PhaseTrigger } from '../force'
import { bonusUsed, cpTotal, pushCp, undoEntry } from '../rules/ledger'
import { type Battle, type Change, isLinked, withTotals } from './battle'
import { movesCards, reverseDiscard, reverseNewOrders } from './discards'
import { canMarkDestroyed } from './losses'

// Command points that players gain from abilities or adjust by hand, and how ledger entries are undone.

/**
 * The side that pays or gains: the player whose turn it is, or the other one for a reaction. On a linked phone, always
 * its own player.
 */
export function payerAt(
  { session }: Battle,
  reactive = false,
  { activeTurn }: { activeTurn: Side } = session,
): Side {
  if (isLinked(session)) return 'me'
  return reactive ? flip(activeTurn) : activeTurn
}

function gainBonus(battle: Battle, side: Side, reason: string, amount = 0): Change {
  const { cpLog, round } = battle.session
  if (amount <= 0 || bonusUsed(cpLog, side, round)) return undefined
  return withTotals(battle, pushCp(cpLog, { side, delta: amount, reason, kind: 'ability', round }))
}

const activateCpAbility = (
  battle: Battle,
  { name, amount }: Pick<PhaseTrigger, 'name' | 'amount'>,
  reactive = false,
): Change => gainBonus(battle, payerAt(battle, reactive), name, amount)

const claimAbilityCp = (battle: Battle, reason: string, amount: number): Change =>
  gainBonus(battle, 'me', reason, amount)

/** An adjustment in an earlier round also changes the points held since then. */
function adjustCp(battle: Battle, side: Side, step: number, asked?: number): Change {
  const { session } = battle
  const { cpLog, round: now, activeTurn: turn, phase } = session
  if (!step || !canMarkDestroyed(battle, side) || (step < 0 && cpTotal(cpLog, side) <= 0)) return undefined
  const round = asked !== undefined && asked >= 1 && asked < now ? asked : now
  const reason = step > 0 ? 'Adjusted +' : 'Adjusted −'
  // Manual tracking has no phases.
  const moment = round === now && !isManualTracking(session) && { turn, phase }
  return withTotals(battle, pushCp(cpLog, { side, delta: step, reason, kind: 'manual', round, ...moment }))
}

/** Undoes or redoes an entry. An entry that moved cards is undone together with that move, and can't be redone. */
export function undoCp(battle: Battle, id: string): Change {
  const { cpLog, round } = battle.session
  const entryOf = (wanted: string | undefined) => cpLog.find((entry) => entry.id === wanted)
  const entry = entryOf(id)
  const undone = entry?.kind === 'undo' ? entryOf(entry.refId) : undefined
  if (entry && movesCards(entry))
    return entry.kind === 'discard' ? reverseDiscard(battle, entry) : reverseNewOrders(battle, id)
  if (undone && movesCards(undone)) return undefined
  const ledger = undoEntry(cpLog, id, round)
  return ledger && withTotals(battle, ledger)
}

export const commandPointOperations = { activateCpAbility, claimAbilityCp, adjustCp, undoCp }
