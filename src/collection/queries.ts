import { groupBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import { clampHobby } from './edits'
import {
  type Collection,
  type CollectionEdition,
  type CollectionEntry,
  editionOf,
  HH3,
  isExtraShelf,
  shelfFaction,
  shelfNames,
  W40K,
} from './records'

// Questions that screens ask about a collection.

const inEdition = (edition?: CollectionEdition) => (entry: CollectionEntry) =>
  !edition || editionOf(entry) === edition

/** The entries that hold models, of one game or of all. */
export const liveEntries = ({ entries }: Collection, edition?: CollectionEdition): CollectionEntry[] =>
  entries.filter((entry) => entry.models > 0 && inEdition(edition)(entry))

export const wishEntries = ({ entries }: Collection, edition?: CollectionEdition): CollectionEntry[] =>
  entries.filter((entry) => (entry.want ?? 0) > 0 && inEdition(edition)(entry))

const modelsOf = (entries: readonly CollectionEntry[]): number =>
  entries.reduce((sum, { models }) => sum + models, 0)

/** Number of models across all games. */
export const ownedModelCount = (collection: Collection): number => modelsOf(liveEntries(collection))

const summaries = memoize((collection: Collection) => {
  const summaryOf = (edition: CollectionEdition) => {
    const live = liveEntries(collection, edition)
    return {
      models: modelsOf(live),
      units: live.length,
      factions: new Set(live.map(({ factionId }) => shelfFaction(factionId))).size,
    }
  }
  return { [W40K]: summaryOf(W40K), [HH3]: summaryOf(HH3) }
})

export const collectionSummary = (collection: Collection, edition: CollectionEdition = W40K) =>
  summaries(collection)[edition]

// ---- Ownership of units ----

interface Preview {
  id: string
  codexPreview?: string
  replacesId?: string
}

/**
 * The id under which a datasheet's models are counted. A preview from a coming book uses the id of the current
 * datasheet.
 */
export const ownershipUnitId = ({ id, codexPreview, replacesId }: Preview): string =>
  (codexPreview && replacesId) || id

/** The id under which a datasheet's models are counted, followed by those under which they were counted before. */
export const ownershipUnitIds = (datasheet: Preview & { legacyIds?: readonly string[] }): UnitIds =>
  datasheet.legacyIds ? [ownershipUnitId(datasheet), ...datasheet.legacyIds] : ownershipUnitId(datasheet)

export const shelvesOwnRow = (datasheet: Preview): boolean => ownershipUnitId(datasheet) === datasheet.id

/** The id of a datasheet, or all ids that it has had. */
export type UnitIds = string | readonly string[]

const unitKey = (unitId: string, edition: CollectionEdition) => `${edition}:${unitId}`

/**
 * Indexes the entries that have models: by their own datasheet, and by other datasheets that they can be fielded as.
 */
const byUnit = memoize((collection: Collection) => {
  const live = liveEntries(collection)
  const uses = live.flatMap((entry) => (entry.alsoAs ?? []).map((unitId) => ({ entry, unitId })))
  return {
    own: groupBy(live, (entry) => unitKey(entry.unitId, editionOf(entry))),
    also: groupBy(uses, ({ entry, unitId }) => unitKey(unitId, editionOf(entry))),
  }
})

const ofUnit = <T>(index: ReadonlyMap<string, T[]>, ids: UnitIds, edition: CollectionEdition): readonly T[] =>
  [ids].flat().flatMap((id) => index.get(unitKey(id, edition)) ?? [])

/**
 * The entries that hold models of this unit, on all shelves. Models of other datasheets that can be fielded as the unit
 * aren't included.
 */
export const entriesOfUnit = (
  collection: Collection,
  unitId: UnitIds,
  edition: CollectionEdition = W40K,
): readonly CollectionEntry[] => ofUnit(byUnit(collection).own, unitId, edition)

/** Models of other datasheets that can be fielded as the unit. */
export const alsoAsSources = (
  collection: Collection,
  unitId: UnitIds,
  edition: CollectionEdition = W40K,
): readonly CollectionEntry[] => {
  // Leave out the unit's own models: their `alsoAs` may contain another former id of the unit.
  const own = entriesOfUnit(collection, unitId, edition)
  const sources = new Set(ofUnit(byUnit(collection).also, unitId, edition).map(({ entry }) => entry))
  return [...sources].filter((entry) => !own.includes(entry))
}

export const ownedModels = (collection: Collection, unitId: UnitIds, edition?: CollectionEdition): number =>
  modelsOf(entriesOfUnit(collection, unitId, edition))

export const ownedPainted = (collection: Collection, unitId: UnitIds, edition?: CollectionEdition): number =>
  entriesOfUnit(collection, unitId, edition).reduce((sum, entry) => sum + (hobbyOf(entry)?.painted ?? 0), 0)

/** Number of models that the player can field as the unit. */
export const ownedAs = (collection: Collection, unitId: UnitIds, edition?: CollectionEdition): number =>
  ownedModels(collection, unitId, edition) + modelsOf(alsoAsSources(collection, unitId, edition))

// ---- Progress ----

export interface HobbyTally {
  painted: number
  /** Models that are built but not painted. */
  built: number
  onSprue: number
  untracked: number
}

export const emptyTally = (): HobbyTally => ({ painted: 0, built: 0, onSprue: 0, untracked: 0 })

export function hobbyOf({ models, hobby }: Pick<CollectionEntry, 'models' | 'hobby'>) {
  const kept = clampHobby(models, hobby)
  return kept && { ...kept, onSprue: models - kept.painted - kept.built }
}

/** `tracked` is the number of models whose painting progress is tracked. */
export function hobbyTotals(entries: readonly CollectionEntry[]): HobbyTally & { tracked: number } {
  const totals = { ...emptyTally(), tracked: 0 }
  for (const entry of entries) {
    const hobby = hobbyOf(entry)
    if (!hobby) {
      totals.untracked += entry.models
      continue
    }
    totals.tracked += entry.models
    totals.painted += hobby.painted
    totals.built += hobby.built
    totals.onSprue += hobby.onSprue
  }
  return totals
}

// ---- Shelves as they are shown ----

export interface ShelfGroup {
  factionId: string
  shelf: string
  /** The player's own name for the shelf, if it has one. */
  name?: string
  entries: CollectionEntry[]
  models: number
}

export function groupCollectionByShelf(
  collection: Collection,
  factionName: (factionId: string) => string,
  edition: CollectionEdition = W40K,
): ShelfGroup[] {
  const names: ReadonlyMap<string, string> = edition === W40K ? shelfNames(collection) : new Map()
  const live = groupBy(liveEntries(collection, edition), (entry) => entry.factionId)
  const groups = [...new Set([...live.keys(), ...names.keys()])].map((shelf): ShelfGroup => {
    const entries = (live.get(shelf) ?? []).sort((a, b) => a.name.localeCompare(b.name))
    const name = names.get(shelf)
    return { factionId: shelfFaction(shelf), shelf, name, entries, models: modelsOf(entries) }
  })
  return groups.sort(
    (a, b) =>
      factionName(a.factionId).localeCompare(factionName(b.factionId)) ||
      a.factionId.localeCompare(b.factionId) ||
      Number(isExtraShelf(a.shelf)) - Number(isExtraShelf(b.shelf)) ||
      (a.name ?? '').localeCompare(b.name ?? '') ||
      a.shelf.localeCompare(b.shelf),
  )
}
