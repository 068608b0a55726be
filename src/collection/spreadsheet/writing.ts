/*
 * Turns a collection into CSV text whose headers and cell formats `readCollectionCsv` can read
 * back. Entries are filtered, paired with their edition, faction name and shelf name, sorted by
 * these, and then written out cell by cell. The names come from the caller's `SheetNames`, while
 * shelf names come from `spreadsheetShelfNames`. The given collection isn't changed, since
 * filtering and mapping make new arrays before the sort.
 */
import { hobbyOf } from '../queries'
import {
  type Collection,
  type CollectionEdition,
  type CollectionEntry,
  editionOf,
  isExtraShelf,
  isShelfName,
  shelfFaction,
  W40K,
} from '../records'
import { csvText } from './cells'
import { spreadsheetShelfNames } from './names'

/**
 * Each header has to be a word that the reader's `HEADERS` knows, and the order has to match the
 * array that `cells` returns.
 */
const HEADER = [
  'faction',
  'unit',
  'owned',
  'built',
  'painted',
  'wishlist',
  'edition',
  'also',
  'shelf',
  'label',
]
/**
 * The reader splits this column at "/", ";" or "|" and trims each part, so the spaces are only for
 * legibility.
 */
const ALSO_SEPARATOR = ' / '

interface SheetNames {
  faction(factionId: string, edition: CollectionEdition): string
  /** Name of the unit; undefined if the game no longer has the unit. */
  unit(factionId: string, unitId: string, edition: CollectionEdition): string | undefined
}

/** The collection as a spreadsheet that can be imported again. */
export function collectionToCsv(collection: Collection, names: SheetNames): string {
  const shelves = spreadsheetShelfNames(collection)
  // An entry with 0 models and a wish for 3 gets a row; one with 0 models and no wish doesn't.
  // Within a faction, added shelves come last, and the `factionId` comparison keeps shelves with
  // equal names apart.
  const rows = collection.entries
    .filter((entry) => !isShelfName(entry) && (entry.models > 0 || entry.want))
    .map((entry) => {
      const edition = editionOf(entry)
      const faction = names.faction(shelfFaction(entry.factionId), edition)
      const shelf = (edition === W40K && shelves.get(entry.factionId)) || ''
      return { entry, edition, faction, shelf }
    })
    .sort(
      (a, b) =>
        a.edition.localeCompare(b.edition) ||
        a.faction.localeCompare(b.faction) ||
        Number(isExtraShelf(a.entry.factionId)) - Number(isExtraShelf(b.entry.factionId)) ||
        a.shelf.localeCompare(b.shelf) ||
        a.entry.factionId.localeCompare(b.entry.factionId) ||
        a.entry.name.localeCompare(b.entry.name),
    )

  const cells = ({ entry, edition, faction, shelf }: (typeof rows)[number]) => {
    // A unit that the game no longer has gives undefined here, so the row falls back to the name
    // stored in the entry, or to the bare id in the "also" column.
    const nameOf = (unitId: string) => names.unit(shelfFaction(entry.factionId), unitId, edition)
    const hobby = hobbyOf(entry)
    return [
      faction,
      nameOf(entry.unitId) ?? entry.name,
      entry.models,
      hobby?.built ?? '',
      hobby?.painted ?? '',
      entry.want ?? '',
      edition,
      (entry.alsoAs ?? []).map((unitId) => nameOf(unitId) ?? unitId).join(ALSO_SEPARATOR),
      shelf,
      entry.label ?? '',
    ]
  }
  return csvText([HEADER, ...rows.map(cells)])
}

/** The part of a collection that belongs to one game. */
export const collectionOfGame = (collection: Collection, edition: CollectionEdition): Collection => ({
  ...collection,
  entries: collection.entries.filter((entry: CollectionEntry) => editionOf(entry) === edition),
})
