import { withFields } from '@/basics/fields'

/** Both sides activate in turns, one after the other, until nobody is left. */

export type ActingSide = 'us' | 'them'

export const otherSide = (side: ActingSide): ActingSide => (side === 'us' ? 'them' : 'us')

interface Activations {
  /** Absent once nobody is left. */
  turn?: ActingSide
  theirActivations?: number
}

/** How many of theirs can still activate, of those that they have in the battle. */
export const theirsLeft = ({ theirActivations = 0 }: Activations, theirs: number): number =>
  Math.max(0, theirs - theirActivations)

/** Who can still activate on our side, and how many they have in the battle. */
interface Models {
  ready: readonly unknown[]
  theirs: number
}

/** After an activation it is the other side's turn, as long as it has anybody left. */
export function passTurn<T extends Activations>(battle: T, after: ActingSide, { ready, theirs }: Models): T {
  const left = { us: ready.length > 0, them: theirsLeft(battle, theirs) > 0 }
  const turn = [otherSide(after), after].find((side) => left[side])
  return withFields(battle, { turn } as Partial<T>)
}

export function countTheirActivation<T extends Activations>(battle: T, models: Models): T {
  const theirActivations = Math.min((battle.theirActivations ?? 0) + 1, models.theirs)
  return passTurn({ ...battle, theirActivations }, 'them', models)
}

export const undoTheyActivated = <T extends Activations>(battle: T): T => ({
  ...battle,
  theirActivations: Math.max(0, (battle.theirActivations ?? 0) - 1),
  turn: 'them',
})
