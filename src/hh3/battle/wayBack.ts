import { isSame, withFields } from '@/basics/fields'
import type { HH3BattleSession, HH3Past } from './records'
import { type HH3Redone, PARTS, stepOf, takeBack } from './steps'

/** A battle with this phone's earlier states, oldest first. */
export interface HH3Way {
  session: HH3BattleSession
  past: readonly HH3Past[]
}

/** The last state becomes one from which the battle went on without this phone's player. */
const heardFrom = (past: readonly HH3Past[], state: HH3BattleSession): readonly HH3Past[] =>
  past.length && !past.at(-1)!.heard ? [...past, { ...state, heard: true }] : past

/** Without this phone's last step; nothing where there is none, or the other phone has moved on from it. */
export function wayBack({ session: now, past }: HH3Way): HH3Way | undefined {
  const at = past.findLastIndex(({ heard }) => !heard)
  const before = past[at]
  if (!before) return
  const rest = past.slice(0, at)
  const after = past[at + 1]
  if (!after) {
    const fixed = PARTS.flatMap(([name, how]) => (how === 'fixed' ? [[name, now[name]]] : []))
    return { session: withFields(before, Object.fromEntries(fixed)), past: rest }
  }
  const way = { session: now, past: heardFrom(rest, before) }
  const session = takeBack(now, stepOf(before, after))
  // The other phone has moved on from there, be it to the end of the battle.
  if (!session && !after.turn.over && !isSame(before.turn, after.turn)) return
  // Where nothing is left of the step, it's the one before that the player means.
  return session && session !== now ? { ...way, session } : wayBack(way)
}

/**
 * The way back once the battle goes on as the room has it. Steps that were done anew lead from there, as far as they have
 * changed anything: what the other phone had done already is not for this one to take back.
 */
export function wayOn(
  { session: now, past }: HH3Way,
  next: HH3BattleSession,
  redone: readonly HH3Redone[] = [],
): readonly HH3Past[] {
  let left = past.length
  const isOwn = redone.map(() => false)
  for (let at = redone.length - 1; at >= 0; at--) {
    const before = past[left - 1]
    // What isn't on the way has taken an older step back.
    if (!before || before.heard || !isSame(stepOf(before, past[left] ?? now), redone[at]!.step)) continue
    isOwn[at] = true
    left -= 1
  }
  let way = heardFrom(past.slice(0, left), past[left] ?? now)
  for (const [at, { on }] of redone.entries()) {
    const after = redone[at + 1]?.on ?? next
    if (on === after) continue
    way = isOwn[at] ? [...way, on] : heardFrom(way, on)
  }
  return way
}
