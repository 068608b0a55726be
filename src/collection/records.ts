import { memoize } from '@/basics/memoize'

// The player's own models. Records are never mutated, so what is derived from one can be cached.

/** The game whose data has the unit: 40k in any edition, or the Horus Heresy. */
export type CollectionEdition = typeof W40K | typeof HH3
export const W40K = '11e'
export const HH3 = 'hh3'

export const COLLECTION_V = 2
/** Maximum length in characters. */
export const LABEL_MAX = 60
export const SHELF_NAME_MAX = 40

const SHELF_SEP = '~'
/** Used instead of a unit's id in the entry that stores the name of a shelf. */
export const SHELF_NAME_ID = '~name'

/** Painted models, and built ones that aren't painted; the others are on the sprue. */
export interface HobbyProgress {
  built: number
  painted: number
}

/** Number of each model, by its name. */
export type UnitMakeup = Record<string, number>

export interface CollectionEntry {
  /**
   * Id of the shelf that holds the models. It is the faction's id, followed by "~" and a few characters if the player
   * has added the shelf.
   */
  factionId: string
  unitId: string
  name: string
  /** Missing for 40k. */
  edition?: typeof HH3
  /**
   * Number of models, or of units if the datasheet is counted in units. It is 0 if the player only wishes for them, or
   * has removed them.
   */
  models: number
  /** Number of units by their size. */
  units?: Record<string, number>
  /** Number of each model; they add up to `models`. */
  makeup?: UnitMakeup
  /** Missing if the progress isn't tracked. */
  hobby?: HobbyProgress
  /**
   * The painting progress before a lower count cut it down, and when that happened; restored if the count is soon
   * corrected.
   */
  hobbyBefore?: HobbyProgress & { cutAt: string }
  /** How many more the player wishes for. */
  want?: number
  /** Other datasheets that the same models can be fielded as. */
  alsoAs?: string[]
  /** The player's own name for the models. */
  label?: string
  updatedAt: string
}

export interface Collection {
  entries: readonly CollectionEntry[]
  /** Time of the latest edit; empty before the first one. */
  updatedAt: string
  v?: number
}

/** Identifies the entry that an edit is for. */
export interface CollectionTarget {
  factionId: string
  unitId: string
  name?: string
  edition?: CollectionEdition
  /** Earlier ids of the datasheet, under which its models may still be stored. */
  formerIds?: readonly string[]
}

export const EMPTY_COLLECTION: Collection = { entries: [], updatedAt: '', v: COLLECTION_V }

export const editionOf = ({ edition }: Pick<CollectionTarget, 'edition'>): CollectionEdition =>
  edition ?? W40K

/** The faction that a shelf belongs to. */
export const shelfFaction = (shelf: string): string => shelf.split(SHELF_SEP, 1)[0]!
export const isExtraShelf = (shelf: string): boolean => shelf.includes(SHELF_SEP)
export const extraShelf = (factionId: string, suffix: string): string => factionId + SHELF_SEP + suffix

export const isShelfName = ({ unitId }: Pick<CollectionEntry, 'unitId'>): boolean => unitId === SHELF_NAME_ID

export const entryKey = ({ factionId, unitId, ...entry }: CollectionTarget): string =>
  `${editionOf(entry) === HH3 ? `${HH3}:` : ''}${factionId}/${unitId}`

const indexOf = memoize(
  ({ entries }: Collection) => new Map(entries.map((entry) => [entryKey(entry), entry])),
)

export function entryFor(collection: Collection, target: CollectionTarget): CollectionEntry | undefined {
  const entries = indexOf(collection)
  const entry = entries.get(entryKey(target))
  if (entry?.models || !target.formerIds) return entry
  const former = target.formerIds.map((unitId) => entries.get(entryKey({ ...target, unitId })))
  return former.find((other) => other?.models) ?? entry ?? former.find(Boolean)
}

/** The entry with the wish for a datasheet, which may be stored under another of its ids than the models. */
export function wishFor(collection: Collection, target: CollectionTarget): CollectionEntry | undefined {
  const entries = [target.unitId, ...(target.formerIds ?? [])].map((unitId) =>
    entryFor(collection, { ...target, unitId, formerIds: undefined }),
  )
  return entries.find((entry) => entry?.want) ?? entryFor(collection, target)
}

// ---- Names of shelves ----

/** The names that players have given to 40k shelves. */
export const shelfNames = memoize(
  ({ entries }: Collection): ReadonlyMap<string, string> =>
    new Map(
      entries.flatMap((entry) => {
        const name = isShelfName(entry) && !entry.edition ? entry.name.trim() : ''
        return name ? [[entry.factionId, name] as const] : []
      }),
    ),
)

/** A shelf without a name of its own is called after its faction. */
export const shelfTitle = (
  collection: Collection,
  shelf: string,
  factionName: (factionId: string) => string,
): string => shelfNames(collection).get(shelf) ?? factionName(shelfFaction(shelf))
