import { withFields } from '@/basics/fields'
import { randomText } from '@/basics/ids'
import { clampHobby, cleanAlsoAs, cleanMakeup, cleanText, withEntry } from './edits'
import {
  type Collection,
  type CollectionEdition,
  type CollectionEntry,
  editionOf,
  entryFor,
  extraShelf,
  HH3,
  isExtraShelf,
  isShelfName,
  SHELF_NAME_ID,
  SHELF_NAME_MAX,
  shelfFaction,
  shelfNames,
  type UnitMakeup,
  W40K,
} from './records'

// Every faction has a shelf of its own. In 40k, the player can add more shelves by naming them.

export const cleanShelfName = (value: unknown): string => cleanText(value, SHELF_NAME_MAX)

const holds = ({ models, want = 0 }: CollectionEntry): boolean => models > 0 || want > 0

/** Sorts the faction's own shelf first. */
export const byShelf = (a: string, b: string): number =>
  Number(isExtraShelf(a)) - Number(isExtraShelf(b)) || a.localeCompare(b)

/** The shelves of a faction that hold something or have a name. */
export function shelvesOf(
  collection: Collection,
  factionId: string,
  edition: CollectionEdition = W40K,
): string[] {
  const used = collection.entries.filter((entry) => holds(entry) && editionOf(entry) === edition)
  const named = edition === W40K ? [...shelfNames(collection).keys()] : []
  const shelves = new Set([...used.map((entry) => entry.factionId), ...named])
  return [...shelves].filter((shelf) => shelfFaction(shelf) === factionId).sort(byShelf)
}

/** Renames a shelf. An empty text removes its name. */
export function renameShelf(
  collection: Collection,
  shelf: string,
  text: string,
  updatedAt: string,
): Collection {
  const name = cleanShelfName(text)
  const entry = { factionId: shelf, unitId: SHELF_NAME_ID, name, models: 0, updatedAt }
  if (name === (entryFor(collection, entry)?.name.trim() ?? '')) return collection
  return withEntry(collection, entry)
}

const TRIES = 21

/** Adds a shelf to a faction. Without a name, nothing is added and the returned id is empty. */
export function newShelf(
  collection: Collection,
  factionId: string,
  text: string,
  updatedAt: string,
  suffix = () => randomText(6),
): { collection: Collection; shelf: string } {
  const faction = shelfFaction(factionId)
  const taken = new Set(collection.entries.map((entry) => entry.factionId))
  if (cleanShelfName(text) && faction) {
    for (let tries = 0; tries < TRIES; tries++) {
      const shelf = extraShelf(faction, suffix())
      if (!taken.has(shelf)) return { collection: renameShelf(collection, shelf, text, updatedAt), shelf }
    }
  }
  return { collection, shelf: '' }
}

function joinedMakeup(one: CollectionEntry, other: CollectionEntry): UnitMakeup | undefined {
  const [a, b] = [one, other].map(({ makeup }) => cleanMakeup(makeup))
  if (!a || !b) return undefined
  const sum = new Map(Object.entries(a))
  for (const [model, count] of Object.entries(b)) sum.set(model, (sum.get(model) ?? 0) + count)
  return Object.fromEntries(sum)
}

/** Merges the entries of a unit on two shelves. */
function joined(there: CollectionEntry, moved: CollectionEntry): CollectionEntry {
  const models = there.models + moved.models
  const [one, both] = [there.models ? there : moved, there.models > 0 && moved.models > 0]
  const hobbies = [there, moved].flatMap((entry) => clampHobby(entry.models, entry.hobby) ?? [])
  const sum = (field: 'built' | 'painted') => hobbies.reduce((total, hobby) => total + hobby[field], 0)
  return withFields<CollectionEntry>({
    ...there,
    name: moved.name || there.name,
    models,
    units: both ? undefined : one.units,
    makeup: both ? joinedMakeup(there, moved) : one.makeup,
    hobby: hobbies.length ? clampHobby(models, { built: sum('built'), painted: sum('painted') }) : undefined,
    hobbyBefore: undefined,
    want: (there.want ?? 0) + (moved.want ?? 0) || undefined,
    alsoAs: cleanAlsoAs(there.unitId, [...(there.alsoAs ?? []), ...(moved.alsoAs ?? [])]),
    label: (there.models ? there.label : undefined) ?? moved.label ?? there.label,
    updatedAt: moved.updatedAt,
  })
}

/** Moves a unit's models, and all that is known of them, to another shelf of its faction. */
export function moveEntry(
  collection: Collection,
  { unitId, from, to }: { unitId: string; from: string; to: string },
  updatedAt: string,
): Collection {
  const entry = entryFor(collection, { factionId: from, unitId })
  if (!entry || isShelfName(entry) || !holds(entry)) return collection
  if (from === to || shelfFaction(from) !== shelfFaction(to)) return collection
  const { name } = entry
  const empty = { factionId: to, unitId, name, models: 0, updatedAt }
  const moved = joined(entryFor(collection, empty) ?? empty, { ...entry, updatedAt })
  return withEntry(withEntry(collection, { ...empty, factionId: from }), moved)
}

/**
 * Shelves that the player has added can always be removed. A faction's own shelf has to be empty, and removing it only
 * resets its name.
 */
export const canRemoveShelf = ({ entries }: Collection, shelf: string): boolean =>
  isExtraShelf(shelf) ||
  !entries.some((entry) => entry.factionId === shelf && entry.edition !== HH3 && holds(entry))

/** Removes a shelf. Its models move to the faction's own shelf. */
export function removeShelf(collection: Collection, shelf: string, updatedAt: string): Collection {
  if (!canRemoveShelf(collection, shelf)) return collection
  const onIt = collection.entries.filter((entry) => entry.factionId === shelf && !entry.edition)
  const emptied = isExtraShelf(shelf)
    ? onIt.reduce(
        (now, { unitId }) => moveEntry(now, { unitId, from: shelf, to: shelfFaction(shelf) }, updatedAt),
        collection,
      )
    : collection
  return renameShelf(emptied, shelf, '', updatedAt)
}
