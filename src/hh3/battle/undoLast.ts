import { isSameJson, withFields } from '@/basics/fields'
import type { HH3BattleSession, HH3PastBattleState } from './records'
import { FIELD_MERGE_RULES, type HH3ReappliedStep, stepBetween, undoStep } from './steps'

/** A battle, and its earlier states on this phone, oldest first. */
export interface HH3UndoHistory {
  session: HH3BattleSession
  past: readonly HH3PastBattleState[]
}

/** Adds `state` to the history, marked as `heard`: the changes that followed it came from another phone. */
const heardFrom = (
  past: readonly HH3PastBattleState[],
  state: HH3BattleSession,
): readonly HH3PastBattleState[] =>
  past.length && !past.at(-1)!.heard ? [...past, { ...state, heard: true }] : past

/**
 * Undoes this phone's last step. Undefined if there is none, or if the other phone has moved on from the sub-phase that
 * the step began.
 */
export function undoLast({ session: now, past }: HH3UndoHistory): HH3UndoHistory | undefined {
  const at = past.findLastIndex(({ heard }) => !heard)
  const before = past[at]
  if (!before) return
  const rest = past.slice(0, at)
  const after = past[at + 1]
  if (!after) {
    const fixed = FIELD_MERGE_RULES.flatMap(([name, how]) => (how === 'fixed' ? [[name, now[name]]] : []))
    return { session: withFields(before, Object.fromEntries(fixed)), past: rest }
  }
  const way = { session: now, past: heardFrom(rest, before) }
  const session = undoStep(now, stepBetween(before, after))
  // If this step advanced the turn and can't be undone any more, don't undo earlier steps either. The other phone has
  // advanced the turn further, or ended the battle.
  if (!session && !after.turn.over && !isSameJson(before.turn, after.turn)) return
  // If this step has no effect left to undo, for example because the other player has already undone it, undo the step
  // before it.
  return session && session !== now ? { ...way, session } : undoLast(way)
}

/** Adapts this phone's undo history to `next`, a battle received from another phone. */
export function rebasedUndoHistory(
  { session: now, past }: HH3UndoHistory,
  next: HH3BattleSession,
  reapplied: readonly HH3ReappliedStep[] = [],
): readonly HH3PastBattleState[] {
  let left = past.length
  const isOwn = reapplied.map(() => false)
  for (let at = reapplied.length - 1; at >= 0; at--) {
    const before = past[left - 1]
    // Skip undos: they are steps too, but have no entry in the undo history.
    if (!before || before.heard || !isSameJson(stepBetween(before, past[left] ?? now), reapplied[at]!.step))
      continue
    isOwn[at] = true
    left -= 1
  }
  let way = heardFrom(past.slice(0, left), past[left] ?? now)
  for (const [at, { on }] of reapplied.entries()) {
    const after = reapplied[at + 1]?.on ?? next
    if (on === after) continue
    way = isOwn[at] ? [...way, on] : heardFrom(way, on)
  }
  return way
}
