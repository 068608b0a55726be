import type { Distribution } from '../records'
import { type AttackParameters, chancePastFnp } from './attackParameters'
import { atLeast, constant, convolveN, mean } from './distributions'
import { type RollOutcome, type RollOutcomes, thinFnp } from './rolls'
import {
  addScaled,
  type Vector,
  valuesByWoundState,
  type WoundLossChances,
  type WoundTrack,
  woundLossChances,
} from './track'

// A slower calculation, attack by attack. It is needed for single re-rolls, and for lethal hits if critical wounds have
// a better AP.

/** Entry n: the chances of the damage so far, if n devastating wounds are still to be dealt after the attacks. */
type Bucket = Vector[]

interface Move {
  row: WoundLossChances
  /** The average damage, including damage beyond a model's wounds. */
  damage: number
}

/**
 * What a wound does to a model in four cases: the attacker has no single re-roll for the damage, has one but keeps it,
 * uses it to roll again, or uses it to turn the roll into a 6.
 */
interface Landing {
  plain: Move
  unspent: Move
  spent: Move
  six: Move
}

interface Landings {
  wound: Landing
  criticalWound: Landing
  mortal: Landing
}

/**
 * How damage changes the state of the target. Entry s of `landings` is for state s; in states without an entry, damage
 * does nothing.
 */
export interface DamageTransitions {
  size: number
  landings: readonly Landings[]
}

function landingOf(damage: Distribution, fnp: number, saved: number, left: number): Landing {
  const average = mean(damage)
  // Re-roll damage below the average, unless it slays the model anyway.
  const again = (value: number) => value < average && value < left
  const kept = damage.map((p, value) => (again(value) ? 0 : p))
  const rolledAgain = damage.reduce((sum, p, value) => (again(value) ? sum + p : sum), 0)
  const through = (1 - saved) * chancePastFnp(fnp)
  const all = thinFnp(damage, fnp)
  const second = (1 - saved) * rolledAgain
  const most = constant(damage.reduce((best, p, value) => (p > 0 ? value : best), 0))
  return {
    plain: { row: woundLossChances(all, left, saved), damage: average * through },
    unspent: { row: woundLossChances(thinFnp(kept, fnp), left, saved), damage: mean(kept) * through },
    spent: {
      row: woundLossChances(all, left).map((p) => p * second),
      damage: average * through * rolledAgain,
    },
    six: {
      row: woundLossChances(thinFnp(most, fnp), left).map((p) => p * second),
      damage: mean(most) * through * rolledAgain,
    },
  }
}

type Models = AttackParameters['models'][number]

const landingsOf = ({ damage }: AttackParameters, models: Models, left: number): Landings => ({
  wound: landingOf(damage, models.fnp, models.saved, left),
  criticalWound: landingOf(damage, models.fnp, models.savedOnCrit, left),
  mortal: landingOf(damage, models.fnpVsMortals, 0, left),
})

export const woundStateTransitions = (figures: AttackParameters, track: WoundTrack): DamageTransitions => ({
  size: track.size,
  landings: valuesByWoundState(track, figures, (models, left) => landingsOf(figures, models, left)),
})

/** How each wound adds to the weapon's total damage. `most`: the highest possible total. */
export function totalDamageTransitions(figures: AttackParameters, most: number): DamageTransitions {
  const landings = landingsOf(figures, figures.models[0]!, Number.POSITIVE_INFINITY)
  return { size: most + 1, landings: new Array<Landings>(most + 1).fill(landings) }
}

/** The average damage of a successful Wound roll, if the target had endless wounds. */
export function averageDamageTransitions(figures: AttackParameters): DamageTransitions {
  const total = ({ row, damage }: Move): Move => ({ row: [row.reduce((sum, p) => sum + p, 0)], damage })
  const flat = ({ plain, unspent, spent, six }: Landing): Landing => ({
    plain: total(plain),
    unspent: total(unspent),
    spent: total(spent),
    six: total(six),
  })
  const { wound, criticalWound, mortal } = landingsOf(figures, figures.models[0]!, Number.POSITIVE_INFINITY)
  return {
    size: 1,
    landings: [{ wound: flat(wound), criticalWound: flat(criticalWound), mortal: flat(mortal) }],
  }
}

const VERY_UNLIKELY = 1e-14

const massOf = (vector: Vector): number => vector.reduce((sum, p) => sum + p, 0)

function add(into: Bucket, from: Bucket, scale = 1): void {
  from.forEach((vector, waiting) => {
    into[waiting] ??= new Float64Array(vector.length)
    addScaled(into[waiting], vector, scale)
  })
}

const scaled = (bucket: Bucket, scale: number): Bucket =>
  bucket.map((vector) => vector.map((part) => part * scale))

/**
 * If the highest number of mortal wounds to be dealt after the attacks is very unlikely, merges it into the next lower
 * number.
 */
function fold(bucket: Bucket): void {
  while (bucket.length > 1 && massOf(bucket[bucket.length - 1]!) < VERY_UNLIKELY) {
    const last = bucket.pop()!
    addScaled(bucket[bucket.length - 1]!, last, 1)
  }
}

/** For each value, the chance that the result is exactly this, given that it is at least this. */
const endings = (d: Distribution): number[] => d.map((p, value) => (p ? p / atLeast(d, value) : 0))

export interface SequenceOutcome {
  /** The chance of each amount of damage after the attacks, for each combination of unspent re-rolls. */
  state: Vector
  /** The average damage, including damage beyond a model's wounds. */
  damage: number
}

/** One way in which a hit or an attack can end, and the set of re-rolls that are left then. */
interface End {
  kind: keyof Landings | 'nothing'
  set: number
  p: number
}

/** How a hit or an attack can end, listed for each combination of unspent re-rolls. */
type Ends = readonly End[][]

function mergedEnds(ends: readonly End[]): End[] {
  const sums: End[] = []
  for (const end of ends) {
    const known = sums.find(({ kind, set }) => kind === end.kind && set === end.set)
    if (known) known.p += end.p
    else if (end.p) sums.push({ ...end })
  }
  return sums
}

/**
 * The outcomes under a rule that can turn one failed roll into a 6 instead of re-rolling it. This also works on a roll
 * that was already re-rolled.
 */
const intoSix = ({ plain }: RollOutcomes): RollOutcomes => ({
  plain,
  unspent: { ...plain, fail: 0 },
  spent: { fail: 0, normal: 0, crit: plain.fail },
})

/**
 * Lists the possible outcomes of one attack and of one hit, such as a wound or nothing, with their chances. They depend
 * on which re-rolls the attacker has left, so there is a list for each set of re-rolls.
 */
function endsOf({ hit, wound, lethal, devastating, sustained, spending }: AttackParameters, sets: number) {
  const all = Array.from({ length: sets }, (_, set) => set)
  /**
   * Combines the chance of one `result` of a hit or wound roll with everything that can follow it, which `then` lists.
   */
  const after = (kind: 'hit' | 'wound', result: keyof RollOutcome, then: Ends): Ends => {
    const rolled = kind === 'hit' ? hit : wound
    const sixth = intoSix(rolled)
    return all.map((set) => {
      const token = spending?.[kind][set] ?? -1
      const scaled = (ends: readonly End[], part: number) => ends.map((end) => ({ ...end, p: end.p * part }))
      if (token < 0) return scaled(then[set]!, rolled.plain[result])
      const spent = then[set & ~(1 << token)]!
      const changed = spending!.sixes[token] ? sixth : rolled
      return [...scaled(then[set]!, changed.unspent[result]), ...scaled(spent, changed.spent[result])]
    })
  }
  const either = (...parts: Ends[]): Ends => all.map((set) => mergedEnds(parts.flatMap((ends) => ends[set]!)))
  const certain = (kind: End['kind']): Ends => all.map((set) => [{ kind, set, p: 1 }])

  const ofHit = either(
    after('wound', 'fail', certain('nothing')),
    after('wound', 'normal', certain('wound')),
    after('wound', 'crit', certain(devastating ? 'mortal' : 'criticalWound')),
  )
  const ofCriticalHit = after('hit', 'crit', lethal ? certain('wound') : ofHit)
  const others = either(after('hit', 'fail', certain('nothing')), after('hit', 'normal', ofHit))
  const hasExtras = sustained.some((p, extra) => extra > 0 && p > 0)
  return hasExtras
    ? { ofHit, ofAttack: others, ofCriticalHit: either(ofCriticalHit) }
    : { ofHit, ofAttack: either(others, ofCriticalHit) }
}

/**
 * Calculates a weapon's attacks one after another. `before`: the chance of each amount of damage so far, for each
 * combination of unspent re-rolls.
 */
export function strikeInOrder(
  figures: AttackParameters,
  before: Vector,
  transitions: DamageTransitions,
): SequenceOutcome {
  const { size, landings } = transitions
  const { ofHit, ofAttack, ofCriticalHit } = endsOf(figures, before.length / size)
  let damage = 0

  function move(into: Vector, at: number, p: number, { row, damage: inflicted }: Move): void {
    damage += p * inflicted
    for (let i = 0; i < row.length; i++) into[at + i]! += p * row[i]!
  }

  /** Applies one outcome, such as a wound, to the chances in `vector`, and adds the result to `into`. */
  function land(into: Vector, vector: Vector, from: number, { kind, set, p: part }: End): void {
    const token = figures.spending?.damage[set] ?? -1
    const at = set * size
    const spent = (set & ~(1 << token)) * size
    for (let s = 0; s < size; s++) {
      const p = vector[from + s]! * part
      if (p === 0) continue
      const landed = kind === 'nothing' ? undefined : landings[s]?.[kind]
      if (!landed) into[at + s]! += p
      else if (token < 0) move(into, at + s, p, landed.plain)
      else {
        move(into, at + s, p, landed.unspent)
        move(into, spent + s, p, figures.spending!.sixes[token] ? landed.six : landed.spent)
      }
    }
  }

  function follow(bucket: Bucket, ends: Ends): Bucket {
    const after: Bucket = []
    const waitingWith = (waiting: number) => {
      while (after.length <= waiting) after.push(new Float64Array(before.length))
      return after[waiting]!
    }
    bucket.forEach((vector, waiting) => {
      ends.forEach((list, set) => {
        for (const end of list) {
          if (end.kind === 'mortal')
            land(waitingWith(waiting + 1), vector, set * size, { ...end, kind: 'nothing' })
          else land(waitingWith(waiting), vector, set * size, end)
        }
      })
    })
    return after
  }

  function attack(bucket: Bucket): Bucket {
    const after = follow(bucket, ofAttack)
    let critical = ofCriticalHit ? follow(bucket, ofCriticalHit) : []
    for (const ends of ofCriticalHit ? endings(figures.sustained) : []) {
      add(after, critical, ends)
      if (ends === 1) break
      critical = follow(scaled(critical, 1 - ends), ofHit)
    }
    fold(after)
    return after
  }

  const struck: Bucket = [new Float64Array(before.length)]
  let bucket: Bucket = [before]
  for (const ends of endings(convolveN(figures.attacks, figures.count))) {
    if (ends) add(struck, bucket, ends)
    if (ends === 1) break
    bucket = attack(ends ? scaled(bucket, 1 - ends) : bucket)
  }

  let state: Vector = new Float64Array(before.length)
  for (let waiting = struck.length - 1; waiting >= 0; waiting--) {
    addScaled(state, struck[waiting]!, 1)
    if (!waiting) break
    const landed = new Float64Array(before.length)
    for (let set = 0; set * size < state.length; set++)
      land(landed, state, set * size, { kind: 'mortal', set, p: 1 })
    state = landed
  }
  return { state, damage }
}
