import type {
  AttackGroup,
  AttackResult,
  DefenderInput,
  Distribution,
  WeaponInput,
  WeaponResult,
} from '../records'
import {
  type AttackParameters,
  attackParametersOf,
  expectedRawDamage,
  rerollTokensOf,
  sameAttackParameters,
} from './attackParameters'
import { applyCountedWounds, countWounds } from './counted'
import { ALWAYS_ZERO, binomial, convolve, convolveN, mean, mixture, sumOfDraws } from './distributions'
import {
  averageDamageTransitions,
  strikeInOrder,
  totalDamageTransitions,
  woundStateTransitions,
} from './inOrder'
import { thinFnp } from './rolls'
import { sameWoundsPerModel, type Vector, type WoundTrack, woundTrackOf } from './track'

// Calculates exactly what a set of weapons does to a unit, without random samples.

type Entry = Omit<WeaponResult, 'name'>

/** The target's state before a weapon strikes. `after` caches the results of the weapons that struck next. */
export interface TargetState {
  track: WoundTrack
  /** The chance of each number of wounds lost, for each combination of unspent re-rolls. */
  state: Vector
  /** The chance of each combination of unspent re-rolls, ignoring the target's wounds. Used for the raw damage. */
  unspent: Vector
  after: { figures: AttackParameters; entry: Entry; stand: TargetState }[]
}

/** Cached calculations, one for each state from which they started. */
export type AttackCache = TargetState[]

export const sameWoundTrack = (a: DefenderInput, b: DefenderInput): boolean =>
  sameWoundsPerModel(a.woundTrack, b.woundTrack)

/** The target's state before an attacker strikes, with all of the attacker's single re-rolls unspent. */
function withTokens(track: WoundTrack, state: Vector, tokens: number): TargetState {
  const unspent = allUnspent(tokens)
  const spread = new Float64Array(track.size * unspent.length)
  spread.set(state, spread.length - track.size)
  return { track, state: spread, unspent, after: [] }
}

/**
 * The chance of each state of the target, whichever re-roll tokens are left. A token is a re-roll that the attacking
 * unit can use once.
 */
function anyTokens({ track, state }: TargetState): Vector {
  const sum = new Float64Array(track.size)
  state.forEach((p, i) => {
    sum[i % track.size]! += p
  })
  return sum
}

function initialTargetState(memory: AttackCache, wounds: readonly number[], tokens: number): TargetState {
  const known = memory.find(
    (stand) => stand.unspent.length === 2 ** tokens && sameWoundsPerModel(stand.track.wounds, wounds),
  )
  if (known) return known
  const track = woundTrackOf(wounds)
  const unharmed = new Float64Array(track.size)
  unharmed[0] = 1
  const stand = withTokens(track, unharmed, tokens)
  memory.push(stand)
  return stand
}

function woundsLost({ track, state }: TargetState): number {
  let sum = 0
  for (let i = 0; i < state.length; i++) sum += (i % track.size) * state[i]!
  return sum
}

/** The target's state after a weapon that spends no single-use re-roll. */
function strikeEach({ track, state }: TargetState, figures: AttackParameters): Vector {
  // If there is only one state, the target has no models, so the weapon changes nothing.
  if (track.size === 1) return state
  const wounds = countWounds(figures, track)
  const after = new Float64Array(state.length)
  for (let at = 0; at < state.length; at += track.size) {
    const part = state.subarray(at, at + track.size)
    if (part.some((p) => p > 0)) after.set(applyCountedWounds(wounds, part), at)
  }
  return after
}

/** The damage of one attack against the first model's saves, including damage beyond its wounds. */
function rawAttack({ damage, models, ...figures }: AttackParameters): Distribution {
  const { saved, savedOnCrit, fnp, fnpVsMortals } = models[0]!
  const { fail, normal, crit } = figures.wound.plain
  const ordinary = thinFnp(damage, fnp)
  const unsaved = (chance: number) =>
    mixture([
      { p: chance, d: ALWAYS_ZERO },
      { p: 1 - chance, d: ordinary },
    ])
  const hit = mixture([
    { p: fail, d: ALWAYS_ZERO },
    { p: normal, d: unsaved(saved) },
    { p: crit, d: figures.devastating ? thinFnp(damage, fnpVsMortals) : unsaved(savedOnCrit) },
  ])
  const critical = convolve(figures.lethal ? unsaved(saved) : hit, sumOfDraws(figures.sustained, hit))
  return mixture([
    { p: figures.hit.plain.fail, d: ALWAYS_ZERO },
    { p: figures.hit.plain.normal, d: hit },
    { p: figures.hit.plain.crit, d: critical },
  ])
}

const highest = (d: Distribution): number => d.reduce((most, p, value) => (p > 0 ? value : most), 0)

/** The total damage of a weapon with single re-rolls, some of which earlier weapons may have spent. */
function rawWithTokens(figures: AttackParameters, unspent: Vector): Distribution {
  const hits = figures.count * highest(figures.attacks) * (1 + highest(figures.sustained))
  const transitions = totalDamageTransitions(figures, hits * highest(figures.damage))
  const before = new Float64Array(transitions.size * unspent.length)
  unspent.forEach((p, set) => {
    before[set * transitions.size] = p
  })
  const { state } = strikeInOrder(figures, before, transitions)
  const raw = new Array<number>(transitions.size).fill(0)
  state.forEach((p, i) => {
    raw[i % transitions.size]! += p
  })
  return raw.slice(0, highest(raw) + 1)
}

/**
 * The average damage of each weapon in turn, including damage beyond a model's wounds. Much faster than a full result.
 */
export function* averageDamages(figures: readonly AttackParameters[], tokens: number): Generator<number> {
  let unspent = allUnspent(tokens)
  for (const own of figures) {
    if (own.spending) {
      const { state, damage } = strikeInOrder(own, unspent, averageDamageTransitions(own))
      unspent = state
      yield damage
    } else yield expectedRawDamage(own)
  }
}

function allUnspent(tokens: number): Vector {
  const unspent = new Float64Array(2 ** tokens)
  unspent[unspent.length - 1] = 1
  return unspent
}

function strikeWith(
  stand: TargetState,
  figures: AttackParameters,
): { state: Vector; unspent: Vector; entry: Entry } {
  const { spending, lethal, models, count } = figures
  const hazardFails = figures.hazard ? binomial(count, figures.hazard) : null
  const dealt = { expDealt: 0, hazardFails }
  if (spending) {
    const { state } = strikeInOrder(figures, stand.state, woundStateTransitions(figures, stand.track))
    const { state: unspent, damage } = strikeInOrder(
      figures,
      stand.unspent,
      averageDamageTransitions(figures),
    )
    const rawDamage = () => rawWithTokens(figures, stand.unspent)
    return { state, unspent, entry: { ...dealt, expRawDamage: damage, rawDamage } }
  }
  const ordered = lethal && models.some(({ saved, savedOnCrit }) => saved !== savedOnCrit)
  const state = ordered
    ? strikeInOrder(figures, stand.state, woundStateTransitions(figures, stand.track)).state
    : strikeEach(stand, figures)
  const rawDamage = () => convolveN(sumOfDraws(figures.attacks, rawAttack(figures)), count)
  return {
    state,
    unspent: stand.unspent,
    entry: { ...dealt, expRawDamage: expectedRawDamage(figures), rawDamage },
  }
}

/** Lets one weapon strike, or returns the cached result. */
function next(stand: TargetState, figures: AttackParameters) {
  let known = stand.after.find((seen) => sameAttackParameters(seen.figures, figures))
  if (!known) {
    const { state, unspent, entry } = strikeWith(stand, figures)
    const after: TargetState = { track: stand.track, state, unspent, after: [] }
    known = { figures, entry: { ...entry, expDealt: woundsLost(after) - woundsLost(stand) }, stand: after }
    stand.after.push(known)
  }
  return known
}

function resultOf({ track, state }: TargetState, perWeapon: WeaponResult[]): AttackResult {
  const effectiveDamage = new Array<number>(track.size).fill(0)
  const modelsSlain = new Array<number>(track.wounds.length + 1).fill(0)
  state.forEach((p, i) => {
    const lost = i % track.size
    effectiveDamage[lost]! += p
    modelsSlain[track.model[lost] ?? track.wounds.length]! += p
  })
  return {
    effectiveDamage,
    expEffectiveDamage: mean(effectiveDamage),
    modelsSlain,
    expModelsSlain: mean(modelsSlain),
    pUnitDestroyed: effectiveDamage[track.size - 1]!,
    perWeapon,
  }
}

/** Lets several units attack the same target, one after another. Each has its own re-rolls. */
export function resolveAttackGroups(groups: readonly AttackGroup[], memory: AttackCache = []): AttackResult {
  const first = groups[0]
  if (!first) throw new Error('resolveAttackGroups: no attacks')
  const perWeapon: WeaponResult[] = []
  let stand = initialTargetState(memory, first.defender.woundTrack, rerollTokensOf(first.weapons).length)
  groups.forEach(({ weapons, defender, defenders }, at) => {
    if (!sameWoundTrack(defender, first.defender)) {
      throw new Error('resolveAttackGroups: the attacks disagree on the target')
    }
    const tokens = rerollTokensOf(weapons)
    if (at > 0) stand = withTokens(stand.track, anyTokens(stand), tokens.length)
    weapons.forEach((weapon, index) => {
      const figures = attackParametersOf(weapon, defenders?.[index] ?? defender, tokens)
      const { entry, stand: after } = next(stand, figures)
      perWeapon.push({ name: weapon.name, ...entry })
      stand = after
    })
  })
  return resultOf(stand, perWeapon)
}

export const resolveAttacks = (
  weapons: readonly WeaponInput[],
  defender: DefenderInput,
  memory?: AttackCache,
): AttackResult => resolveAttackGroups([{ weapons, defender }], memory)
