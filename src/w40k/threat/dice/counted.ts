import type { Distribution } from '../records'
import type { AttackParameters } from './attackParameters'
import { ALWAYS_ZERO, convolve, convolveN, mixture, NEGLIGIBLE, sumOfDraws } from './distributions'
import { thinFnp } from './rolls'
import {
  addScaled,
  type Vector,
  valuesByWoundState,
  type WoundLossChances,
  type WoundTrack,
  woundLossChances,
} from './track'

// A quick calculation for most weapons: if all wounds of a weapon are alike, their order doesn't matter. So they are
// counted first, whatever the target, and then applied to it one after another.

/** The chances that a hit causes no wound, or one. */
const perHit = ({ wound }: AttackParameters): Distribution => [wound.plain.fail, 1 - wound.plain.fail]

const ofAllAttacks = ({ attacks, count }: AttackParameters, ofOne: Distribution): Distribution =>
  convolveN(sumOfDraws(attacks, ofOne), count)

function woundCount(figures: AttackParameters): Distribution {
  const one = perHit(figures)
  const { fail, normal, crit } = figures.hit.plain
  const critical = figures.lethal ? [0, 1] : one
  return ofAllAttacks(
    figures,
    mixture([
      { p: fail, d: ALWAYS_ZERO },
      { p: normal, d: one },
      { p: crit, d: convolve(critical, sumOfDraws(figures.sustained, one)) },
    ]),
  )
}

/** Entry [l][n] is the chance of l wounds from lethal hits, which need no wound roll, and n from wound rolls. */
function lethalAndRolled(figures: AttackParameters): Distribution[] {
  const one = perHit(figures)
  const { normal, crit } = figures.hit.plain
  const scoring = crit + normal * one[1]!
  const extra = sumOfDraws(figures.sustained, one)
  const table: number[][] = []
  let lethal: Distribution = ALWAYS_ZERO
  ofAllAttacks(figures, [1 - scoring, scoring]).forEach((p, scored) => {
    if (scored) lethal = convolve(lethal, [1 - crit / scoring, crit / scoring])
    if (p < NEGLIGIBLE) return
    lethal.forEach((share, l) => {
      while (table.length <= l) table.push([])
      const row = table[l]!
      while (row.length <= scored - l) row.push(0)
      row[scored - l]! += p * share
    })
  })
  let extras = ALWAYS_ZERO
  return table.map((row, l) => {
    if (l) extras = convolve(extras, extra)
    return convolve(row, extras)
  })
}

/** Entry [m][n] is the chance of m devastating wounds and n others. Devastating wounds are dealt last. */
function waitingAndLanding(figures: AttackParameters): Distribution[] {
  const { devastating, lethal, wound } = figures
  if (!devastating || !wound.plain.crit) return [woundCount(figures)]
  const critical = wound.plain.crit / (1 - wound.plain.fail)
  const table: number[][] = []
  const split = (rolled: number, among: Distribution, l: number, p: number) => {
    among.forEach((share, m) => {
      if (p * share < NEGLIGIBLE) return
      while (table.length <= m) table.push([])
      const row = table[m]!
      while (row.length <= l + rolled - m) row.push(0)
      row[l + rolled - m]! += p * share
    })
  }
  const counts = lethal ? lethalAndRolled(figures) : [woundCount(figures)]
  let among: Distribution = ALWAYS_ZERO
  for (let rolled = 0; rolled < Math.max(...counts.map((row) => row.length)); rolled++) {
    if (rolled) among = convolve(among, [1 - critical, critical])
    counts.forEach((row, l) => {
      const p = row[rolled] ?? 0
      if (p >= NEGLIGIBLE) split(rolled, among, l, p)
    })
  }
  return table
}

/** Applies one wound to the chances in `state`. Goes backwards, so that no chance is moved twice. */
function applyWound(state: Vector, rows: readonly WoundLossChances[]): void {
  for (let s = rows.length - 1; s >= 0; s--) {
    const p = state[s]!
    if (p < NEGLIGIBLE) continue
    const row = rows[s]!
    for (let i = 1; i < row.length; i++) state[s + i]! += p * row[i]!
    state[s] = p * row[0]!
  }
}

export interface CountedWounds {
  counts: readonly Distribution[]
  wounds: readonly WoundLossChances[]
  mortals: readonly WoundLossChances[]
}

export function countWounds(figures: AttackParameters, track: WoundTrack): CountedWounds {
  const { normal, crit } = figures.wound.plain
  const critical = figures.devastating ? 0 : crit / (normal + crit)
  return {
    counts: waitingAndLanding(figures),
    wounds: valuesByWoundState(track, figures, ({ fnp, saved, savedOnCrit }, left) =>
      woundLossChances(thinFnp(figures.damage, fnp), left, saved + critical * (savedOnCrit - saved)),
    ),
    mortals: figures.devastating
      ? valuesByWoundState(track, figures, ({ fnpVsMortals }, left) =>
          woundLossChances(thinFnp(figures.damage, fnpVsMortals), left),
        )
      : [],
  }
}

export function applyCountedWounds({ counts, wounds, mortals }: CountedWounds, before: Vector): Vector {
  const state = before.slice()
  const waiting = counts.map(() => new Float64Array(before.length))
  for (let n = 0; n < Math.max(...counts.map((row) => row.length)); n++) {
    if (n) applyWound(state, wounds)
    counts.forEach((row, m) => {
      const p = row[n] ?? 0
      if (p >= NEGLIGIBLE) addScaled(waiting[m]!, state, p)
    })
  }
  const after = new Float64Array(before.length)
  for (let m = waiting.length - 1; m >= 0; m--) {
    addScaled(after, waiting[m]!, 1)
    if (m) applyWound(after, mortals)
  }
  return after
}
