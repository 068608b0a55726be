import type { Countable } from './counting'
import type { CollectionEdition, CollectionEntry } from './records'

/** A datasheet as a shelf shows it. */
export interface ShelfUnit extends Countable {
  id: string
  name: string
  /** In points, at its smallest. */
  cheapest?: number
  isLegends?: boolean
  formerIds?: readonly string[]
}

/** What the collection's pages ask of the game whose models they show. */
export interface CollectionGame {
  edition: CollectionEdition
  factionName(factionId: string): string
  accent(factionId: string): string
  /** Undefined if the data no longer has the unit. */
  unit(factionId: string, unitId: string): ShelfUnit | undefined
  /** Units of a faction that have a row of their own on a shelf, by name. */
  units(factionId: string): readonly ShelfUnit[]
}

/** In English, as the data has it now. */
export const nameOf = (entry: CollectionEntry, unit: ShelfUnit | undefined): string =>
  unit?.name ?? entry.name

export const byName = (a: { name: string }, b: { name: string }): number => a.name.localeCompare(b.name)
