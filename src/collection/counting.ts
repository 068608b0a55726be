import { ownValue } from '@/basics/ownValue'

/** What the collection reads of a datasheet, whatever the game. */
export interface Countable {
  role?: string
  /** The sizes in which the unit is sold. */
  pricing?: readonly UnitSize[]
  composition?: { models: readonly { name: string }[] } | null
}

export interface UnitSize {
  models?: number
  points: number
  /** Number of each model, if the size fixes it. */
  counts?: Record<string, number>
}

const LEADS = /hero|character|leader/i

/** The size of a character that comes with its companions: the collection counts them as one. */
export function fixedCopySize(unit: Countable | undefined): number | undefined {
  const [size, ...others] = unit?.pricing ?? []
  const models = size?.models ?? 0
  return LEADS.test(unit?.role ?? '') && !others.length && models > 1 ? models : undefined
}

/** From small to large. */
export function unitSizesOf(unit: Countable | undefined): number[] {
  const sizes = (unit?.pricing ?? []).flatMap(({ models }) => (models && models > 0 ? [models] : []))
  return [...new Set(sizes)].sort((a, b) => a - b)
}

interface SizeRow {
  size: number
  units: number
}

export interface UnitBreakdown {
  /** From large to small. */
  bySize: SizeRow[]
  /** Models that form no whole unit. */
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
    const bySize = ordered.map((size) => ({ size, units: wholeCount(ownValue(stored, String(size))) }))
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
export const wholeCount = (value: unknown): number =>
  Number.isFinite(value) ? Math.max(0, Math.floor(value as number)) : 0
