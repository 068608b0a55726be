import { seededRandom } from '@/basics/seededRandom'
import type { AttackResult } from '../records'

/** How often the chart can roll the attack; 0 shows the exact chances. */
export const ROLL_COUNTS = [0, 100, 500, 1000] as const

export interface RollRunResult {
  n: number
  /** Entry i is the share of the rolls in which i models were slain; in `damage`, in which i wounds were lost. */
  slain: number[]
  damage: number[]
  avgSlain: number
  avgDamage: number
  /** The number of rolls that destroyed the unit. */
  wipes: number
}

/** Draws `n` random indices, each as likely as its weight says, and returns how often each index was drawn. */
export function drawCounts(weights: readonly number[], n: number, random: () => number): number[] {
  const counts = weights.map(() => 0)
  let total = 0
  const sums = weights.map((weight) => {
    total += Math.max(0, weight)
    return total
  })
  if (total <= 0) return counts
  for (let drawn = 0; drawn < n; drawn++) {
    const at = random() * total
    let low = 0
    let high = sums.length - 1
    while (low < high) {
      const middle = (low + high) >> 1
      if (at < sums[middle]!) high = middle
      else low = middle + 1
    }
    counts[low]!++
  }
  return counts
}

/** Rolls this attack `n` times. The same seed always gives the same rolls. */
export function rollRun(result: AttackResult, n: number, seed: number): RollRunResult {
  const random = seededRandom(seed)
  const slain = drawCounts(result.modelsSlain, n, random)
  const damage = drawCounts(result.effectiveDamage, n, random)
  const shares = (counts: number[]) => counts.map((count) => (n ? count / n : 0))
  const average = (counts: number[]) => (n ? counts.reduce((sum, count, i) => sum + i * count, 0) / n : 0)
  return {
    n,
    slain: shares(slain),
    damage: shares(damage),
    avgSlain: average(slain),
    avgDamage: average(damage),
    wipes: slain[slain.length - 1] ?? 0,
  }
}

export const defaultChartBy = (defenderModels: number): 'slain' | 'damage' =>
  defenderModels === 1 ? 'damage' : 'slain'
