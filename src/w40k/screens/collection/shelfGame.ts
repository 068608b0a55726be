import { memoize } from '@/basics/memoize'
import { byName, type CollectionGameAdapter, type ShelfUnit } from '@/collection/game'
import { shelvesOwnRow } from '@/collection/queries'
import { W40K } from '@/collection/records'
import { DEFAULT_FACTION, Factions } from '@/theme/factionThemes'
import { accentOnPage } from '@/theme/tokens'
import type { Datasheet, EditionId, Faction } from '@/w40k/data/records'
import { findUnit, getFactionData, pricingFor } from '@/w40k/data/registry'

export const shelfUnitOf = memoize((datasheet: Datasheet): ShelfUnit => {
  const prices = pricingFor(datasheet).map(({ points }) => points)
  const { id, name, role, pricing, composition, points, legends, legacyIds: formerIds } = datasheet
  const cheapest = prices.length ? Math.min(...prices) : points
  return { id, name, role, pricing, composition, cheapest, isLegends: legends, formerIds }
})

const unitsOf = memoize((faction: Faction) =>
  faction.units.filter(shelvesOwnRow).map(shelfUnitOf).sort(byName),
)

function gameOf(edition: EditionId): CollectionGameAdapter {
  return {
    edition: W40K,
    factionName: (id) => getFactionData(edition, id)?.name ?? Factions[id]?.name ?? id,
    accent: (id) => accentOnPage((Factions[id] ?? DEFAULT_FACTION).accent),
    unit(factionId, unitId) {
      const datasheet = findUnit(getFactionData(edition, factionId), unitId)
      return datasheet && shelfUnitOf(datasheet)
    },
    units(factionId) {
      const faction = getFactionData(edition, factionId)
      return faction ? unitsOf(faction) : []
    },
  }
}

/** The collection as each edition shows it: the same models, but with that edition's datasheets. */
export const COLLECTION_GAME_ADAPTERS: Readonly<Record<EditionId, CollectionGameAdapter>> = {
  '11e': gameOf('11e'),
  '10e': gameOf('10e'),
}
