/*
 * Applies the rows of a sheet to a collection, working on a map of entries that is turned back
 * into a collection when needed. For each row, the shelf is found or created first, then the row
 * is added to earlier ones for the same entry, and the totals are written over the stored values.
 * Shelf names created on the way go into the same map, so later rows see them.
 */
import { setAlsoAs, setHobby, setLabel, setModels, setWant } from '../edits'
import { type Collection, entryFor, entryKey, SHELF_NAME_ID, shelfFaction, shelfNames } from '../records'
import { canRemoveShelf, newShelf, renameShelf } from '../shelves'
import { spreadsheetShelfNames } from './names'
import type { CsvRow } from './reading'

/**
 * Undefined only if both are, which keeps an empty cell distinct from a 0.
 */
const sum = (one: number | undefined, other: number | undefined): number | undefined =>
  one === undefined ? other : one + (other ?? 0)

/** Adds up the rows of a unit, since a sheet may have one for each box. */
const joined = (before: CsvRow | undefined, row: CsvRow): CsvRow =>
  before
    ? {
        ...row,
        models: sum(before.models, row.models),
        built: sum(before.built, row.built),
        painted: sum(before.painted, row.painted),
        want: sum(before.want, row.want),
        alsoAs: row.alsoAs && [...new Set([...(before.alsoAs ?? []), ...row.alsoAs])],
      }
    : row

/** Imports the rows of a sheet. Empty cells change nothing. */
export function applyCsvRows(collection: Collection, rows: readonly CsvRow[], updatedAt: string): Collection {
  const entries = new Map(collection.entries.map((entry) => [entryKey(entry), entry]))
  const current = (): Collection => ({ ...collection, entries: [...entries.values()], updatedAt })
  const shelfOf = shelfFinder(
    current,
    (after, shelf) => {
      const name = entryFor(after, { factionId: shelf, unitId: SHELF_NAME_ID })
      // Without this, the next `current()` would lack the new shelf's name, and its id would not
      // count as taken.
      if (name) entries.set(entryKey(name), name)
    },
    updatedAt,
  )

  // Totals of the sheet so far, by entry. Rows of 5 and 10 models set the entry to 5 and then to
  // 15, whatever the collection held before.
  const taken = new Map<string, CsvRow>()
  for (const row of rows) {
    const { unitId, name, edition, formerIds } = row
    const target = { factionId: shelfOf(row), unitId, name, edition, formerIds }
    const keys = [unitId, ...(formerIds ?? [])].map((id) => entryKey({ ...target, unitId: id }))
    // Prefers the first id, current or former, under which models are stored, so that a unit whose
    // id has changed doesn't get a second entry.
    const key = keys.find((other) => entries.get(other)?.models) ?? keys[0]!
    const whole = joined(taken.get(key), row)
    taken.set(key, whole)
    const { models, built, painted, want, alsoAs, label } = whole
    const before = entries.get(key)
    // Edit the entry in a collection of its own: copying the whole collection for each row would be too slow.
    const alone: Collection = { entries: before ? [before] : [], updatedAt }
    let after = models === undefined ? alone : setModels(alone, target, models, updatedAt)
    // One filled cell is enough to set both counts; the empty one then becomes 0.
    if (built !== undefined || painted !== undefined)
      after = setHobby(after, target, { built: built ?? 0, painted: painted ?? 0 }, updatedAt)
    if (want !== undefined) after = setWant(after, target, want, updatedAt)
    if (alsoAs) after = setAlsoAs(after, target, alsoAs, updatedAt)
    if (label) after = setLabel(after, target, label, updatedAt)
    const [entry] = after.entries
    if (entry) entries.set(key, entry)
  }
  // Compares the entries by identity, so an import that replaces none of them returns the very
  // collection it was given.
  const isSame =
    entries.size === collection.entries.length &&
    collection.entries.every((entry) => entries.get(entryKey(entry)) === entry)
  return isSame ? collection : current()
}

/** Finds the shelf that a row names, or creates it if the faction has no shelf with that name. */
function shelfFinder(
  current: () => Collection,
  onNamed: (after: Collection, shelf: string) => void,
  updatedAt: string,
) {
  // Ignores case, so "Box" and "box" in a sheet lead to the same shelf of a faction.
  const key = (faction: string, name: string) => `${faction}/${name.toLowerCase()}`
  const known = new Map<string, string>()
  for (const [shelf, name] of spreadsheetShelfNames(current()))
    known.set(key(shelfFaction(shelf), name), shelf)

  return ({ factionId, shelf: name }: CsvRow): string => {
    if (!name) return factionId
    const found = known.get(key(factionId, name))
    if (found) return found
    const now = current()
    // A faction's own shelf takes the name if it has none yet and can be removed; otherwise a
    // shelf is added. Models from earlier rows count too, so the order of the rows matters.
    const isFree = !shelfNames(now).has(factionId) && canRemoveShelf(now, factionId)
    const made = isFree
      ? { collection: renameShelf(now, factionId, name, updatedAt), shelf: factionId }
      : newShelf(now, factionId, name, updatedAt)
    // `newShelf` returns an empty id if it adds nothing; the models then go to the faction's own
    // shelf.
    const shelf = made.shelf || factionId
    onNamed(made.collection, shelf)
    known.set(key(factionId, name), shelf)
    return shelf
  }
}
