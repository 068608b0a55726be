import { startTransition, useMemo, useState, useSyncExternalStore } from 'react'
import { inPauses } from '@/platform/idle'
import { usePageEffect } from '@/ui/pageOpening'
import { packedFaction } from '@/w40k/data/packedFactions'
import type { EditionId, Faction } from '@/w40k/data/records'
import { comesWithApp, dataVersion, getEditionFactions, subscribeEditions } from '@/w40k/data/registry'
import { memoByRecord } from '@/w40k/lists/memo'
import { createSearch, type Search } from './globalSearch'
import { readSearchIndex } from './searchIndex'

/** Long enough to get on, and too short to keep a typed letter waiting. */
const SLICE_MS = 16

/** The text of an index, or the armies of a downloaded edition, which have been read whole. */
type Source = readonly (string | Faction)[]

const sourceOf = (edition: EditionId): Source =>
  comesWithApp(edition) ? packedFaction('search') : getEditionFactions(edition)

interface Read {
  coming?: Promise<void>
  search?: Search
}

/** What has been read: a page that is opened again finds everything at once. */
const readOf = memoByRecord((_: Source): Read => ({}))

function* reading(source: Source, edition: EditionId): Generator<void, Search> {
  const search = createSearch(edition)
  for (const part of source) {
    for (const faction of typeof part === 'string' ? readSearchIndex(part) : [part]) {
      yield
      search.add(faction)
    }
  }
  yield
  // What has run once runs faster: the first letter gets its answer sooner.
  search.find('la')
  return search
}

async function read(known: Read, source: Source, edition: EditionId): Promise<void> {
  // The page itself comes first.
  await new Promise((resume) => setTimeout(resume))
  known.search = await inPauses(reading(source, edition), SLICE_MS)
}

/**
 * The search through an edition. To read all armies takes a phone some time, so it is done bit by bit while the player
 * already types; until it is `ready`, only keywords are found.
 */
export function useSearch(edition: EditionId): { search: Search; ready: boolean } {
  useSyncExternalStore(subscribeEditions, dataVersion, dataVersion)
  const source = sourceOf(edition)
  const known = readOf(source)
  const found = known.search
  const [, setRead] = useState<Read>()
  usePageEffect(() => {
    if (!source.length) return
    let wanted = true
    known.coming ??= read(known, source, edition)
    void known.coming.then(() => {
      if (wanted) startTransition(() => setRead(known))
    })
    return () => {
      wanted = false
    }
  }, [known, source, edition])
  const search = useMemo(() => found ?? createSearch(edition), [found, edition])
  return { search, ready: found !== undefined }
}
