import { withFields } from '@/basics/fields'
import { instantOf } from '@/sync/times'
import { type Collection, type CollectionEntry, entryFor, entryKey } from './records'
import { mergeCollections } from './savedCollection'

// How an account takes over models that were entered while signed out.

/**
 * Splits the signed-out entries. `left`: those last edited at or before `upTo`, which count as declined. `open`: later
 * ones, which can still be offered to the account.
 */
export function splitSignedOutEntries(anon: Collection, upTo: string | null | undefined) {
  const isLeft = ({ updatedAt }: CollectionEntry) => Boolean(upTo) && instantOf(updatedAt) <= instantOf(upTo)
  return {
    open: { ...anon, entries: anon.entries.filter((entry) => !isLeft(entry)) },
    left: { ...anon, entries: anon.entries.filter(isLeft) },
  }
}

/**
 * Merges models entered while signed out into an account. Both versions count the same models, so the greater number is
 * kept, not the sum.
 */
export function withSignedOutModels(account: Collection, anon: Collection, updatedAt: string): Collection {
  const entries = anon.entries.flatMap((entry) => {
    const known = entryFor(account, entry)
    if (!known) return entry
    const more = known.models >= entry.models ? known : entry
    const want = Math.max(known.want ?? 0, entry.want ?? 0) || undefined
    if (more === known && want === known.want) return []
    const { alsoAs, label } = known
    return withFields<CollectionEntry>({ alsoAs, label, ...more }, { want, updatedAt })
  })
  return mergeCollections(account, { ...anon, entries })
}

/** An entry that an account has taken over from the signed-out collection. */
export interface TakenEntry extends CollectionEntry {
  /** The account's own entry for the unit, from before it took over any signed-out one. */
  replaced?: CollectionEntry
}

/**
 * The account's collection as it was before it took over the entries in `taken`. Those that have been edited since then
 * stay.
 */
export function withoutTaken(collection: Collection, taken: readonly TakenEntry[]): Collection {
  const known = taken.filter((entry) => entryFor(collection, entry)?.updatedAt === entry.updatedAt)
  if (!known.length) return collection
  const keys = new Set(known.map(entryKey))
  const own = collection.entries.filter((entry) => !keys.has(entryKey(entry)))
  return { ...collection, entries: [...own, ...known.flatMap(({ replaced }) => replaced ?? [])] }
}
