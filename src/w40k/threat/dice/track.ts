import type { AttackParameters, ModelsWithSameSaves } from './attackParameters'

/**
 * The wounds of a unit, model by model. Its states are numbered by the wounds lost: if the next model loses i wounds,
 * state s becomes s + i. Damage beyond the model's last wound is lost.
 */
export interface WoundTrack {
  wounds: readonly number[]
  /** The number of states that the unit can be in, from unharmed to destroyed: one more than its wounds. */
  size: number
  /** For each state with models left: the index of the model that is wounded next. `left`: its remaining wounds. */
  model: readonly number[]
  left: readonly number[]
}

export type Vector = Float64Array

/** Entry i is the chance that a model loses i wounds; the last entry slays it. */
export type WoundLossChances = readonly number[]

export function woundTrackOf(wounds: readonly number[]): WoundTrack {
  const model: number[] = []
  const left: number[] = []
  wounds.forEach((own, slot) => {
    for (let w = own; w > 0; w--) {
      model.push(slot)
      left.push(w)
    }
  })
  return { wounds, size: model.length + 1, model, left }
}

export const sameWoundsPerModel = (a: readonly number[], b: readonly number[]): boolean =>
  a.length === b.length && a.every((wounds, slot) => wounds === b[slot])

/**
 * A value for each number of wounds that a surviving unit can have lost. `make` gets the saves and remaining wounds of
 * the model that is wounded next.
 */
export function valuesByWoundState<T>(
  track: WoundTrack,
  { models }: Pick<AttackParameters, 'models'>,
  make: (models: ModelsWithSameSaves, left: number) => T,
): T[] {
  let at = 0
  let next = models[0]!.count
  let known: T[] = []
  return track.left.map((left, state) => {
    const slot = track.model[state]!
    if (slot >= next) {
      next += models[++at]!.count
      known = []
    }
    const own = models[at]!
    if (own.hurt && left < track.wounds[slot]!) return make(own.hurt, left)
    known[left] ??= make(own, left)
    return known[left]
  })
}

/** The chances of how many wounds a model loses. `left`: its remaining wounds. `saved`: the chance of its save. */
export function woundLossChances(damage: readonly number[], left: number, saved = 0): WoundLossChances {
  const row = new Array<number>(Math.min(left, damage.length - 1) + 1).fill(0)
  damage.forEach((p, value) => {
    row[Math.min(value, left)]! += p * (1 - saved)
  })
  row[0]! += saved
  return row
}

export function addScaled(into: Vector, from: Vector, scale: number): void {
  for (let s = 0; s < into.length; s++) into[s]! += scale * from[s]!
}
