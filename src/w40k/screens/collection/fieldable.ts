import { fixedCopySize } from '@/collection/counting'
import { type FieldedSize, fieldByMakeup, ownedMakeup, soldByMakeup } from '@/collection/makeup'
import { liveEntries, ownedModels, ownedPainted, ownershipUnitIds } from '@/collection/queries'
import { type Collection, shelfFaction, W40K } from '@/collection/records'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { findUnit, pricingFor } from '@/w40k/data/registry'
import { CRUCIBLE_MAX_PER_ARMY, isCrucibleId } from '@/w40k/lists/formats/crucibleIds'
import { defaultComp } from '@/w40k/lists/loadout/defaults'
import { wargearCost } from '@/w40k/lists/loadout/kitCost'
import { raisedPrice } from '@/w40k/lists/loadout/points'
import { rosterShape } from '@/w40k/lists/loadout/unitSizes'

/** Units of one datasheet and size. */
export interface FieldableUnit {
  unit: Datasheet
  tierIndex: number
  copies: number
  /** Points of all copies together. */
  points: number
  models: number
}

export interface FieldableSet {
  units: FieldableUnit[]
  points: number
  datasheets: number
}

interface Options {
  /** How many copies of a datasheet an army may have. */
  most: (datasheet: Datasheet) => number
  paintedOnly: boolean
}

/** Fills the largest sizes first, until the models or the allowed copies run out. */
function fieldBySize(unit: Datasheet, owned: number, most: number): FieldedSize[] {
  let [left, copiesLeft] = [owned, most]
  return pricingFor(unit)
    .map(({ models = 0 }, tierIndex) => ({ models, tierIndex }))
    .filter(({ models }) => models > 0)
    .sort((a, b) => b.models - a.models)
    .flatMap(({ models, tierIndex }) => {
      const copies = Math.min(copiesLeft, Math.floor(left / models))
      left -= copies * models
      copiesLeft -= copies
      return copies > 0 ? [{ tierIndex, copies }] : []
    })
}

function picksOf(unit: Datasheet, collection: Collection, { most, paintedOnly }: Options): FieldedSize[] {
  const unitIds = ownershipUnitIds(unit)
  const owned = (paintedOnly ? ownedPainted : ownedModels)(collection, unitIds)
  if (!owned || !pricingFor(unit).length) return []
  const copies = Math.max(0, most(unit))
  if (fixedCopySize(unit)) return [{ tierIndex: 0, copies: Math.min(owned, copies) }]
  if (!soldByMakeup(unit)) return fieldBySize(unit, owned, copies)
  return fieldByMakeup(unit, ownedMakeup(collection, unitIds, unit, { paintedOnly }), copies).picks
}

/** Points that the default wargear adds to a unit's price. */
function usualKitPrice(unit: Datasheet, tierIndex: number): number {
  const { composition, size } = rosterShape(unit, tierIndex)
  return composition ? wargearCost(composition, defaultComp(composition, size), unit.wargear) : 0
}

/** Characters of the faction that the player has built in the Crucible and added to the collection. */
function charactersOf(faction: Faction, collection: Collection): Datasheet[] {
  const ids = liveEntries(collection, W40K)
    .filter(({ factionId, unitId }) => isCrucibleId(unitId) && shelfFaction(factionId) === faction.id)
    .map(({ unitId }) => unitId)
  return [...new Set(ids)].flatMap((id) => findUnit(faction, id) ?? [])
}

/** The units that a faction can field with the models of a collection. */
export function fieldableFor(faction: Faction, collection: Collection, options: Options): FieldableSet {
  let charactersLeft = CRUCIBLE_MAX_PER_ARMY
  const most = (unit: Datasheet) =>
    isCrucibleId(unit.id) ? Math.min(charactersLeft, options.most(unit)) : options.most(unit)
  const units = [...faction.units, ...charactersOf(faction, collection)]
    .filter((unit) => !unit.codexPreview && !unit.legends)
    .flatMap((unit) => {
      let fielded = 0
      return picksOf(unit, collection, { ...options, most })
        .filter(({ copies }) => copies > 0)
        .map(({ tierIndex, copies }): FieldableUnit => {
          const tier = pricingFor(unit)[tierIndex]!
          let points = copies * usualKitPrice(unit, tierIndex)
          // Price each copy on its own, since later copies may cost more.
          for (let copy = 0; copy < copies; copy++)
            points += raisedPrice(unit, tierIndex, false, ++fielded) ?? tier.points
          if (isCrucibleId(unit.id)) charactersLeft -= copies
          return { unit, tierIndex, copies, points, models: tier.models ?? 1 }
        })
    })
    .sort(
      (a, b) =>
        (a.unit.role ?? '').localeCompare(b.unit.role ?? '') || a.unit.name.localeCompare(b.unit.name),
    )
  return {
    units,
    points: units.reduce((sum, { points }) => sum + points, 0),
    datasheets: new Set(units.map(({ unit }) => unit.id)).size,
  }
}
