import { withFields } from '@/basics/fields'
import { instant } from '@/sync/times'
import { type Collection, type CollectionEntry, entryFor } from './records'
import { mergeCollections } from './savedCollection'

/** What was entered signed out, and how an account takes it in. */

/** The entries that the account hasn't left there: it did so with all up to a time. */
export function splitDeclined(anon: Collection, upTo: string | null | undefined) {
  const isLeft = ({ updatedAt }: CollectionEntry) => Boolean(upTo) && instant(updatedAt) <= instant(upTo)
  return {
    open: { ...anon, entries: anon.entries.filter((entry) => !isLeft(entry)) },
    left: { ...anon, entries: anon.entries.filter(isLeft) },
  }
}

/** Both say how many the player has of a unit: the account keeps the greater number. */
export function withAnon(account: Collection, anon: Collection, updatedAt: string): Collection {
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
