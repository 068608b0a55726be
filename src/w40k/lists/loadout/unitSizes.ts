import { tierMakeupParts } from '@/collection/makeup'
import type { Composition, Datasheet, PricingTier } from '@/w40k/data/records'
import { pricingFor } from '@/w40k/data/registry'
import type { RosterUnit, UnitComp } from '../records'
import { compositionAtTier } from './edit'

// The sizes that a unit can have, and the number of models at each.

type Sheet = Datasheet | null | undefined

/** A unit's composition and size at one of its datasheet's pricing tiers. */
export interface CompositionAndSize {
  composition: Composition | null
  /** The unit's size. A few models don't count, such as the Exarch of Shadow Spectres. */
  size: number
  tier?: PricingTier
}

export function minimumLegalSize(composition: Composition | null | undefined): number {
  if (!composition?.models.length) return 0
  return composition.models.reduce((sum, model) => sum + (model.min ?? 0), 0) || 1
}

const sizeOf = (datasheet: Sheet, tier: PricingTier | undefined): number =>
  tier?.models ?? datasheet?.composition?.groupMax ?? minimumLegalSize(datasheet?.composition)

export function rosterShape(datasheet: Sheet, tierIndex = 0, allied = false): CompositionAndSize {
  const tier = pricingFor(datasheet, allied)?.[tierIndex]
  const composition = datasheet?.composition ? compositionAtTier(datasheet.composition, tier) : null
  return { composition, size: sizeOf(datasheet, tier), tier }
}

/** The composition and size of a unit in a list. */
export const compositionAndSizeOf = (
  datasheet: Sheet,
  unit: Pick<RosterUnit, 'tierIndex' | 'alliedFactionId'>,
): CompositionAndSize => rosterShape(datasheet, unit.tierIndex, Boolean(unit.alliedFactionId))

/** The size according to the datasheet's own pricing. For allies, use `rosterShape`. */
export const unitSizeAtTier = (datasheet: Sheet, tierIndex = 0): number =>
  sizeOf(datasheet, datasheet?.pricing?.[tierIndex])

const unitSizeFor = (datasheet: Sheet, unit: RosterUnit): number => unitSizeAtTier(datasheet, unit.tierIndex)

export const hasLargerSize = (datasheet: Sheet, unit: RosterUnit): boolean =>
  (pricingFor(datasheet, Boolean(unit.alliedFactionId)) ?? []).some(
    (tier) => sizeOf(datasheet, tier) > compositionAndSizeOf(datasheet, unit).size,
  )

/** The number of models that a unit was saved with, if its pricing tier now has a different number. */
export function formerUnitSize(
  datasheet: Sheet,
  comp: UnitComp | undefined,
  tier: PricingTier | undefined,
): number | undefined {
  const models = datasheet?.composition?.models
  if (!models || !comp || tier?.counts) return undefined
  if (models.some((model) => model.beyondSize)) return undefined
  const saved = Object.values(comp.counts).reduce((sum, n) => sum + n, 0)
  return saved > 0 && saved !== tier?.models ? saved : undefined
}

/** Index of the largest size with no more than `models` models, or else of the smallest size. */
function nearestTier(tiers: readonly PricingTier[], models: number): number {
  const sizes = tiers.map((tier) => tier.models ?? 0)
  const fitting = sizes.filter((size) => size <= models)
  return sizes.indexOf(fitting.length ? Math.max(...fitting) : Math.min(...sizes))
}

/** Index of the tier for a saved loadout: its own, or the nearest one if a newer book has changed the sizes. */
export function currentTierIndex(
  datasheet: Sheet,
  comp: UnitComp | undefined,
  tiers: readonly PricingTier[] = [],
  saved: number,
): number {
  const models = formerUnitSize(datasheet, comp, tiers[saved])
  return models && tiers.length ? nearestTier(tiers, models) : saved
}

/** How many models the unit puts on the table, including those that don't count towards its size. */
export function modelsFielded(
  datasheet: Sheet,
  unit: RosterUnit,
  size: number = unitSizeFor(datasheet, unit),
): number {
  let fielded = size
  for (const model of datasheet?.composition?.models ?? []) {
    if (!model.beyondSize) continue
    const n = unit.comp?.counts[model.name] ?? 0
    fielded += Math.min(Math.max(0, n), model.max ?? Number.POSITIVE_INFINITY)
  }
  return fielded
}

export function tierMakeupLabel(datasheet: Sheet, tier: PricingTier | undefined): string {
  const parts = tierMakeupParts(datasheet, tier)
  return parts.length ? parts.map((part) => part.n).join('+') : String(tier?.models ?? '')
}

/** Indexes of a unit's pricing tiers, in the order in which they are offered. */
export function tierOrder(tiers: readonly PricingTier[] | null | undefined): number[] {
  const rows = tiers ?? []
  const indexes = rows.map((_, index) => index)
  if (!rows.some((tier) => tier.counts)) return indexes
  return indexes.sort((a, b) => {
    const [one, other] = [rows[a]!, rows[b]!]
    const sized = one.models !== undefined && other.models !== undefined
    return (sized ? one.models! - other.models! : 0) || one.points - other.points || a - b
  })
}
