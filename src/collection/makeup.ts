import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { type CountableUnit, toWholeCount, type UnitSize } from './counting'
import { entriesOfUnit, hobbyOf, type UnitIds } from './queries'
import type { Collection, CollectionEntry, UnitMakeup } from './records'

// Units that are sold as a fixed mix of named models.

export interface MakeupPart {
  n: number
  model: string
}

/** The models of a unit size, in the order of the datasheet's composition. */
export function tierMakeupParts(
  unit: CountableUnit | null | undefined,
  size: UnitSize | undefined,
): MakeupPart[] {
  const counts = new Map(Object.entries(size?.counts ?? {}))
  const known = (unit?.composition?.models ?? []).map((model) => model.name)
  const names = new Set([...known.filter((name) => counts.has(name)), ...counts.keys()])
  return [...names].map((model) => ({ n: counts.get(model) ?? 0, model })).filter((part) => part.n > 0)
}

const sizesOf = ({ pricing = [] }: CountableUnit) => pricing

export const soldByMakeup = (unit: CountableUnit): boolean => sizesOf(unit).some(({ counts }) => counts)

/** Names of the unit's models. Those of the unit size with the most kinds of models come first. */
export function makeupRowsOf(unit: CountableUnit | undefined): string[] {
  const sizes = unit ? sizesOf(unit).map((size) => tierMakeupParts(unit, size)) : []
  const ordered = sizes.sort((a, b) => b.length - a.length)
  return [...new Set(ordered.flat().map(({ model }) => model))]
}

/** The smallest number in which a model is sold. */
export function makeupBox(unit: CountableUnit, model: string): number {
  const counts = sizesOf(unit).flatMap((size) => ownPropertyOf(size.counts, model) || [])
  return counts.length ? Math.min(...counts) : 1
}

export const tierNeeds = (unit: CountableUnit, size: UnitSize | undefined): UnitMakeup =>
  Object.fromEntries(tierMakeupParts(unit, size).map(({ n, model }) => [model, n]))

const bigger = (a: UnitSize, b: UnitSize): number => (b.models ?? 0) - (a.models ?? 0) || b.points - a.points

/** Guesses which models a total stands for: the largest whole units that fit, then part of a small one. */
export function readBareCount(unit: CountableUnit, models: number): UnitMakeup {
  const counts = new Map(makeupRowsOf(unit).map((model) => [model, 0]))
  const sizes = [...sizesOf(unit)]
    .sort(bigger)
    .map((size) => tierMakeupParts(unit, size))
    .filter((parts) => parts.length)
  let left = toWholeCount(models)
  const add = (model: string, count: number) => {
    counts.set(model, (counts.get(model) ?? 0) + count)
    left -= count
  }
  for (const parts of sizes) {
    const units = Math.floor(left / parts.reduce((sum, { n }) => sum + n, 0))
    for (const { n, model } of parts) add(model, n * units)
  }
  for (const { n, model } of sizes.at(-1) ?? []) add(model, Math.min(n, left))
  return Object.fromEntries(counts)
}

type Counted = Pick<CollectionEntry, 'models' | 'makeup'>

/** How many of each model the player has entered; undefined if that no longer fits the datasheet or the total. */
export function storedMakeup(unit: CountableUnit, { models, makeup }: Counted): UnitMakeup | undefined {
  const rows = makeupRowsOf(unit)
  const stored = Object.entries(makeup ?? {})
  const sum = stored.reduce((total, [, count]) => total + Math.max(0, count), 0)
  if (!makeup || sum !== models || stored.some(([model]) => !rows.includes(model))) return undefined
  return Object.fromEntries(rows.map((model) => [model, toWholeCount(ownPropertyOf(makeup, model))]))
}

/** How many of each model an entry has: as the player entered it, or else a guess. */
export const entryMakeup = (unit: CountableUnit, entry: Counted): UnitMakeup =>
  storedMakeup(unit, entry) ?? readBareCount(unit, entry.models)

/** Guesses which models are painted, since only their number is known: whole units first, then the rest. */
function paintedMakeup(unit: CountableUnit, entry: CollectionEntry): UnitMakeup {
  const all = entryMakeup(unit, entry)
  let left = hobbyOf(entry)?.painted ?? 0
  const painted = new Map<string, number>()
  for (const likely of [readBareCount(unit, left), all]) {
    for (const [model, count] of Object.entries(likely)) {
      const known = painted.get(model) ?? 0
      const more = Math.min(left, Math.min(count, all[model]!) - known)
      painted.set(model, known + more)
      left -= more
    }
  }
  return Object.fromEntries(painted)
}

/** How many of each model the player owns, over all 40k shelves. */
export function ownedMakeup(
  collection: Collection,
  unitId: UnitIds,
  unit: CountableUnit,
  { paintedOnly = false } = {},
): UnitMakeup {
  const sum = new Map(makeupRowsOf(unit).map((model) => [model, 0]))
  for (const entry of entriesOfUnit(collection, unitId)) {
    const makeup = paintedOnly ? paintedMakeup(unit, entry) : entryMakeup(unit, entry)
    for (const [model, count] of Object.entries(makeup)) sum.set(model, (sum.get(model) ?? 0) + count)
  }
  return Object.fromEntries(sum)
}

// ---- What can be fielded ----

export interface FieldedSize {
  /** Index of the size in the datasheet's `pricing`. */
  tierIndex: number
  copies: number
}

export interface FieldedUnits {
  picks: FieldedSize[]
  modelsUsed: number
  points: number
}

/** Finds the units that field the most of the owned models. Ties go to the most points, then to the fewest units. */
export function fieldByMakeup(unit: CountableUnit, owned: UnitMakeup, mostCopies: number): FieldedUnits {
  const sizes = sizesOf(unit)
    .map((size, tierIndex) => ({ size, tierIndex, needs: tierMakeupParts(unit, size) }))
    .filter(({ size, needs }) => (size.models ?? 0) > 0 && needs.length)
    .sort((a, b) => bigger(a.size, b.size))
  const stock = new Map(Object.entries(owned))
  let best = { copies: [] as number[], models: 0, points: 0, units: 0 }

  const tryAll = (copies: number[], now: Omit<typeof best, 'copies'>) => {
    const next = sizes[copies.length]
    if (!next) {
      // If models, points and units are all equal, keep the earlier result, which has the most units of the largest
      // size.
      const more = now.models - best.models || now.points - best.points || best.units - now.units
      if (more > 0) best = { copies, ...now }
      return
    }
    const { size, needs } = next
    const enough = needs.map(({ n, model }) => Math.floor((stock.get(model) ?? 0) / n))
    const take = (count: number) => {
      for (const { n, model } of needs) stock.set(model, (stock.get(model) ?? 0) - n * count)
    }
    for (let count = Math.max(0, Math.min(mostCopies - now.units, ...enough)); count >= 0; count--) {
      take(count)
      tryAll([...copies, count], {
        models: now.models + count * (size.models ?? 0),
        points: now.points + count * size.points,
        units: now.units + count,
      })
      take(-count)
    }
  }
  tryAll([], { models: 0, points: 0, units: 0 })
  return {
    picks: best.copies.flatMap((copies, at) => (copies ? [{ tierIndex: sizes[at]!.tierIndex, copies }] : [])),
    modelsUsed: best.models,
    points: best.points,
  }
}
