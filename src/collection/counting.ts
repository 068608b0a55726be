import { ownPropertyOf } from '@/basics/ownPropertyOf'

/** The fields of a datasheet that the collection reads, in any game. */
export interface CountableUnit {
  role?: string
  /** The unit sizes that players can choose, each with its points. */
  pricing?: readonly UnitSize[]
  composition?: { models: readonly { name: string }[] } | null
}

export interface UnitSize {
  models?: number
  points: number
  /** Number of each model, if the unit's size fixes it. */
  counts?: Record<string, number>
}

const CHARACTER_ROLE = /hero|character|leader/i

/**
 * Number of models in a character's unit with companions; undefined for other units. The collection counts such units
 * as a whole, not their models.
 */
export function fixedCopySize(unit: CountableUnit | undefined): number | undefined {
  const [size, ...others] = unit?.pricing ?? []
  const models = size?.models ?? 0
  return CHARACTER_ROLE.test(unit?.role ?? '') && !others.length && models > 1 ? models : undefined
}

/** The sizes of a unit, smallest first. */
export function unitSizesOf(unit: CountableUnit | undefined): number[] {
  const sizes = (unit?.pricing ?? []).flatMap(({ models }) => (models && models > 0 ? [models] : []))
  return [...new Set(sizes)].sort((a, b) => a - b)
}

interface SizeRow {
  size: number
  units: number
}

export interface UnitBreakdown {
  /** Largest size first. */
  bySize: SizeRow[]
  /** Models left over that don't make up a whole unit. */
  loose: number
}

/** Splits models into units of each size: as stored, or else into the largest units possible. */
export function unitBreakdown(
  models: number,
  sizes: readonly number[],
  stored?: Readonly<Record<string, number>>,
): UnitBreakdown {
  const ordered = [...sizes].sort((a, b) => b - a)
  if (stored) {
    const bySize = ordered.map((size) => ({ size, units: toWholeCount(ownPropertyOf(stored, String(size))) }))
    const loose = bySize.reduce((left, { size, units }) => left - size * units, models)
    if (loose >= 0) return { bySize, loose }
  }
  let loose = models
  const bySize = ordered.map((size) => {
    const units = Math.floor(loose / size)
    loose -= units * size
    return { size, units }
  })
  return { bySize, loose }
}

/** Rounds down to a whole number, and gives 0 for anything negative or invalid. */
export const toWholeCount = (value: unknown): number =>
  Number.isFinite(value) ? Math.max(0, Math.floor(value as number)) : 0
