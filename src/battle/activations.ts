import { withFields } from '@/basics/fields'

/** Both sides activate in turns, one after the other, until nobody is left. */

export type ActingSide = 'us' | 'them'

export const otherSide = (side: ActingSide): ActingSide => (side === 'us' ? 'them' : 'us')

interface Activations {
  /** Absent once nobody is left. */
  turn?: ActingSide
  theirActivations?: number
  /** Who has activated, one after the other: the ids of ours, and "" for each of theirs. */
  acted?: string[]
  /**
   * Of theirs who have fallen since the round began, one after the other: whether each had activated. A number where some
   * of theirs activate more than once: as many activations are counted beside those of the others.
   */
  theirFallen?: (boolean | number)[]
}

/** How many of theirs have activated, of those that they have in the battle. Some may have fallen since. */
export const theirsDone = ({ theirActivations = 0 }: Activations, theirs: number): number =>
  Math.min(theirActivations, theirs)

export const theirsLeft = (battle: Activations, theirs: number): number => theirs - theirsDone(battle, theirs)

/** Who can still activate on our side, and how many they have in the battle. */
interface Models {
  ready: readonly unknown[]
  theirs: number
}

const leftIn = (battle: Activations, { ready, theirs }: Models) => ({
  us: ready.length > 0,
  them: theirsLeft(battle, theirs) > 0,
})

/** After an activation, by its entry in `acted`, it is the other side's turn, as long as it has anybody left. */
export function passTurn<T extends Activations>(battle: T, who: string, models: Models): T {
  const left = leftIn(battle, models)
  const after: ActingSide = who ? 'us' : 'them'
  const turn = [otherSide(after), after].find((side) => left[side])
  return withFields(battle, { turn, acted: [...(battle.acted ?? []), who] } as Partial<T>)
}

/** The side that began; nothing before anybody has. */
type First = ActingSide | null | undefined

/** Who comes after those who have acted. Battles that were begun without noting them don't tell. */
function sideAfter(acted: readonly string[] | undefined, first: First): First {
  const last = acted?.at(-1)
  return last === undefined ? acted && first : last ? 'them' : 'us'
}

/** Whose turn it is: since it was passed, the last one of a side may have fallen, or come back. */
export function turnNow({ turn, acted }: Activations, first: First, { ready, theirs }: Models): ActingSide {
  if ((sideAfter(acted, first) ?? turn) === 'them') return theirs > 0 ? 'them' : 'us'
  return ready.length > 0 ? 'us' : 'them'
}

export function countTheirActivation<T extends Activations>(battle: T, models: Models): T {
  const theirActivations = Math.min((battle.theirActivations ?? 0) + 1, models.theirs)
  return passTurn({ ...battle, theirActivations }, '', models)
}

/** Who activated last, as in `acted`; battles that were begun without it only count theirs. */
const lastActed = (battle: Activations, theirs: number): string | undefined =>
  battle.acted?.at(-1) ?? (theirsDone(battle, theirs) ? '' : undefined)

export const canUndo = (battle: Activations, theirs: number): boolean =>
  lastActed(battle, theirs) !== undefined

/**
 * Takes back the activation that ended last, whoever's it was; one of ours then goes on by `resume`. It may have been the
 * other side's turn, which comes back.
 */
export function undoLast<T extends Activations>(
  battle: T,
  models: Models,
  first: First,
  resume: (battle: T, id: string) => T,
): T {
  const { theirs } = models
  const last = lastActed(battle, theirs)
  if (last === undefined) return battle
  const acted = battle.acted?.slice(0, -1)
  const due = sideAfter(acted, first)
  const turn = due && leftIn(battle, models)[due] ? due : last ? 'us' : 'them'
  const before = withFields(battle, { acted, turn } as Partial<T>)
  return last
    ? resume(before, last)
    : { ...before, theirActivations: Math.max(0, theirsDone(battle, theirs) - 1) }
}

// ---- Theirs who fall ----

/** Of theirs, all who activate this round: who fell after its activation counts as well. */
export const theirsActing = ({ theirFallen = [] }: Activations, standing: number): number =>
  Math.max(
    0,
    theirFallen.reduce<number>((sum, activated) => sum + Number(activated), standing),
  )

/** Whether one of theirs who falls now had its activation; undefined where only the player knows. */
export function hadActivated(battle: Activations, standing: number, turn: ActingSide): boolean | undefined {
  const ready = theirsLeft(battle, theirsActing(battle, standing))
  if (!ready) return true
  // In their turn it may fall in the middle of it.
  return turn === 'us' && ready === standing ? false : undefined
}

/** Who may have activated counts as ready until the player says so. */
export const noteFall = <T extends Activations>(battle: T, activated: boolean | number = false): T => ({
  ...battle,
  theirFallen: [...(battle.theirFallen ?? []), activated],
})

export const lastFellActivated = <T extends Activations>(battle: T, activated: boolean | number = true): T =>
  noteFall(forgetFall(battle), activated)

/** In a round that goes on although the next one had begun, all had activated who have fallen since. */
export const noteFallsSince = <T extends Activations>(battle: T, { theirFallen = [] }: Activations): T =>
  theirFallen.reduce((now) => noteFall(now, true), battle)

/** The last one was taken out by mistake. */
export const forgetFall = <T extends Activations>(battle: T): T => ({
  ...battle,
  theirFallen: (battle.theirFallen ?? []).slice(0, -1),
})
