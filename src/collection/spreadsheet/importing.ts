import { setAlsoAs, setHobby, setModels, setWant } from '../edits'
import { type Collection, entryFor, entryKey, SHELF_NAME_ID, shelfFaction, shelfNames } from '../records'
import { byShelf, canRemoveShelf, newShelf, renameShelf } from '../shelves'
import type { CsvRow } from './reading'

/** Takes the rows of a sheet in, one after the other. Cells that say nothing leave things as they are. */
export function applyCsvRows(collection: Collection, rows: readonly CsvRow[], updatedAt: string): Collection {
  const entries = new Map(collection.entries.map((entry) => [entryKey(entry), entry]))
  const current = (): Collection => ({ ...collection, entries: [...entries.values()], updatedAt })
  const shelfOf = shelfFinder(
    current,
    (after, shelf) => {
      const name = entryFor(after, { factionId: shelf, unitId: SHELF_NAME_ID })
      if (name) entries.set(entryKey(name), name)
    },
    updatedAt,
  )

  for (const row of rows) {
    const { unitId, name, edition, formerIds, models, built, painted, want, alsoAs } = row
    const target = { factionId: shelfOf(row), unitId, name, edition, formerIds }
    const keys = [unitId, ...(formerIds ?? [])].map((id) => entryKey({ ...target, unitId: id }))
    const key = keys.find((other) => entries.get(other)?.models) ?? keys[0]!
    const before = entries.get(key)
    // Changed by itself: a sheet may have more rows than could each copy the whole collection.
    const alone: Collection = { entries: before ? [before] : [], updatedAt }
    let after = models === undefined ? alone : setModels(alone, target, models, updatedAt)
    if (built !== undefined || painted !== undefined)
      after = setHobby(after, target, { built: built ?? 0, painted: painted ?? 0 }, updatedAt)
    if (want !== undefined) after = setWant(after, target, want, updatedAt)
    if (alsoAs) after = setAlsoAs(after, target, alsoAs, updatedAt)
    const [entry] = after.entries
    if (entry) entries.set(key, entry)
  }
  const isSame =
    entries.size === collection.entries.length &&
    collection.entries.every((entry) => entries.get(entryKey(entry)) === entry)
  return isSame ? collection : current()
}

/** Finds the shelf that a row names, and makes it where the faction has none of that name. */
function shelfFinder(
  current: () => Collection,
  onNamed: (after: Collection, shelf: string) => void,
  updatedAt: string,
) {
  const key = (faction: string, name: string) => `${faction}/${name.toLowerCase()}`
  const known = new Map<string, string>()
  // The first one counts.
  for (const [shelf, name] of [...shelfNames(current())].sort(([a], [b]) => byShelf(b, a)))
    known.set(key(shelfFaction(shelf), name), shelf)

  return ({ factionId, shelf: name }: CsvRow): string => {
    if (!name) return factionId
    const found = known.get(key(factionId, name))
    if (found) return found
    const now = current()
    const isFree = !shelfNames(now).has(factionId) && canRemoveShelf(now, factionId)
    const made = isFree
      ? { collection: renameShelf(now, factionId, name, updatedAt), shelf: factionId }
      : newShelf(now, factionId, name, updatedAt)
    const shelf = made.shelf || factionId
    onNamed(made.collection, shelf)
    known.set(key(factionId, name), shelf)
    return shelf
  }
}
