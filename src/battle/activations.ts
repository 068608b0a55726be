import { withFields } from '@/basics/fields'

// Alternating activations: both sides take turns activating a model, until none is left.

export type ActingSide = 'us' | 'them'

export const otherSide = (side: ActingSide): ActingSide => (side === 'us' ? 'them' : 'us')

interface Activations {
  /** Missing once neither side has anybody left to activate. */
  turn?: ActingSide
  theirActivations?: number
  /** Activations in order: the ids of our models, and "" for each enemy. */
  acted?: string[]
  /**
   * For each enemy that fell this round: what it adds to the number of enemy activations. `true` means that it had
   * activated, and counts as 1.
   */
  theirFallen?: (boolean | number)[]
}

/**
 * Number of enemy activations that are over. It can't exceed `theirs`, the number of all enemy activations in this
 * round, which may drop when an enemy falls.
 */
export const theirActivatedCount = ({ theirActivations = 0 }: Activations, theirs: number): number =>
  Math.min(theirActivations, theirs)

export const theirReadyCount = (battle: Activations, theirs: number): number =>
  theirs - theirActivatedCount(battle, theirs)

/**
 * `ready`: our models that can still activate. `theirs`: all enemy activations in this round; for `currentTurn`, only
 * those that are left.
 */
interface Models {
  ready: readonly unknown[]
  theirs: number
}

const leftIn = (battle: Activations, { ready, theirs }: Models) => ({
  us: ready.length > 0,
  them: theirReadyCount(battle, theirs) > 0,
})

/**
 * Records an activation (`who` is its entry in `acted`), and passes the turn to the other side if that has anybody left
 * to activate.
 */
export function passTurn<T extends Activations>(battle: T, who: string, models: Models): T {
  const left = leftIn(battle, models)
  const after: ActingSide = who ? 'us' : 'them'
  const turn = [otherSide(after), after].find((side) => left[side])
  return withFields(battle, { turn, acted: [...(battle.acted ?? []), who] } as Partial<T>)
}

/** The side that activates first in the round; null or undefined if that isn't decided yet. */
type First = ActingSide | null | undefined

/** The side whose turn follows the last activation; undefined if the battle was begun without recording activations. */
function sideAfter(acted: readonly string[] | undefined, first: First): First {
  const last = acted?.at(-1)
  return last === undefined ? acted && first : last ? 'them' : 'us'
}

/**
 * Whose turn it is now. This can change after the turn was passed, since a side's last ready model may have fallen, or
 * come back.
 */
export function currentTurn(
  { turn, acted }: Activations,
  first: First,
  { ready, theirs }: Models,
): ActingSide {
  if ((sideAfter(acted, first) ?? turn) === 'them') return theirs > 0 ? 'them' : 'us'
  return ready.length > 0 ? 'us' : 'them'
}

export function countTheirActivation<T extends Activations>(battle: T, models: Models): T {
  const theirActivations = Math.min((battle.theirActivations ?? 0) + 1, models.theirs)
  return passTurn({ ...battle, theirActivations }, '', models)
}

/**
 * Who activated last: the id of our model, or "" for an enemy. If the battle has no list `acted`, only enemy
 * activations are known.
 */
const lastActed = (battle: Activations, theirs: number): string | undefined =>
  battle.acted?.at(-1) ?? (theirActivatedCount(battle, theirs) ? '' : undefined)

export const canUndo = (battle: Activations, theirs: number): boolean =>
  lastActed(battle, theirs) !== undefined

/**
 * Undoes the last activation of either side, and gives back the turn. If one of our models had activated, `resume`
 * makes it the active one again.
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
    : { ...before, theirActivations: Math.max(0, theirActivatedCount(battle, theirs) - 1) }
}

// ---- Fallen enemies ----

/** All enemy activations this round, including those of enemies that fell afterwards. */
export const theirActivationsInRound = ({ theirFallen = [] }: Activations, standing: number): number =>
  Math.max(
    0,
    theirFallen.reduce<number>((sum, activated) => sum + Number(activated), standing),
  )

/** Whether an enemy that falls now had already activated; undefined if only the player can tell. */
export function hadActivated(battle: Activations, standing: number, turn: ActingSide): boolean | undefined {
  const ready = theirReadyCount(battle, theirActivationsInRound(battle, standing))
  if (!ready) return true
  // If `ready` equals `standing`, no enemy on the table has activated. But in its own turn, an enemy may fall while it
  // activates.
  return turn === 'us' && ready === standing ? false : undefined
}

/** Records the fall of an enemy, which counts as not activated until the player says otherwise. */
export const withFallenEnemy = <T extends Activations>(
  battle: T,
  activated: boolean | number = false,
): T => ({
  ...battle,
  theirFallen: [...(battle.theirFallen ?? []), activated],
})

export const withLastFallenActivated = <T extends Activations>(
  battle: T,
  activated: boolean | number = true,
): T => withFallenEnemy(withoutLastFallen(battle), activated)

/** When a round is undone, adds the enemies that fell in it to the previous round, as already activated. */
export const withLaterFallenEnemies = <T extends Activations>(
  battle: T,
  { theirFallen = [] }: Activations,
): T => theirFallen.reduce((now) => withFallenEnemy(now, true), battle)

/** Removes the last fallen enemy from the record, for example if the player reported it by mistake. */
export const withoutLastFallen = <T extends Activations>(battle: T): T => ({
  ...battle,
  theirFallen: (battle.theirFallen ?? []).slice(0, -1),
})
