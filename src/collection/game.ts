import type { CountableUnit } from './counting'
import type { CollectionEdition, CollectionEntry } from './records'

/** The fields of a datasheet that a shelf shows. */
export interface ShelfUnit extends CountableUnit {
  id: string
  name: string
  /** The unit's lowest price in points. */
  cheapest?: number
  isLegends?: boolean
  formerIds?: readonly string[]
}

/** What each game system provides to the collection's pages. */
export interface CollectionGameAdapter {
  edition: CollectionEdition
  factionName(factionId: string): string
  accent(factionId: string): string
  /** Undefined if the data no longer has the unit. */
  unit(factionId: string, unitId: string): ShelfUnit | undefined
  /** Units of a faction that have a row of their own on a shelf, sorted by name. */
  units(factionId: string): readonly ShelfUnit[]
}

/** The unit's English name in the present data, else the one stored with the entry. */
export const nameOf = (entry: CollectionEntry, unit: ShelfUnit | undefined): string =>
  unit?.name ?? entry.name

export const byName = (a: { name: string }, b: { name: string }): number => a.name.localeCompare(b.name)
