import { startTransition, useMemo, useState, useSyncExternalStore } from 'react'
import { runInSlices } from '@/platform/idle'
import { usePageEffect } from '@/ui/pageOpening'
import { packedDataFile } from '@/w40k/data/packedFactions'
import type { EditionId, Faction } from '@/w40k/data/records'
import { dataVersion, getEditionFactions, isBuiltInEdition, subscribeEditions } from '@/w40k/data/registry'
import { memoByRecord } from '@/w40k/lists/memo'
import { createSearchIndex, type SearchIndex } from './globalSearch'
import { readSearchIndex } from './searchIndex'

/** Reading the armies pauses this often, so that typing isn't delayed. */
const SLICE_MS = 16

/** The index of a built-in edition as text, or the factions of a downloaded edition. */
type Source = readonly (string | Faction)[]

const sourceOf = (edition: EditionId): Source =>
  isBuiltInEdition(edition) ? packedDataFile('search') : getEditionFactions(edition)

interface CachedSearch {
  coming?: Promise<void>
  search?: SearchIndex
}

/** The search made from each source, kept so that reopening the page doesn't read everything again. */
const cachedSearchOf = memoByRecord((_: Source): CachedSearch => ({}))

function* buildSearchSteps(source: Source, edition: EditionId): Generator<void, SearchIndex> {
  const search = createSearchIndex(edition)
  for (const part of source) {
    for (const faction of typeof part === 'string' ? readSearchIndex(part) : [part]) {
      yield
      search.add(faction)
    }
  }
  yield
  // Run one search in advance, so that the player's first one is faster.
  search.find('la')
  return search
}

async function read(known: CachedSearch, source: Source, edition: EditionId): Promise<void> {
  // Let the page itself render first.
  await new Promise((resume) => setTimeout(resume))
  known.search = await runInSlices(buildSearchSteps(source, edition), SLICE_MS)
}

/**
 * The search through an edition. Reading all armies takes a phone some time, so this happens in small steps while the
 * player can already type. Until it is `ready`, only keywords are found.
 */
export function useSearch(edition: EditionId): { search: SearchIndex; ready: boolean } {
  useSyncExternalStore(subscribeEditions, dataVersion, dataVersion)
  const source = sourceOf(edition)
  const known = cachedSearchOf(source)
  const found = known.search
  const [, setRead] = useState<CachedSearch>()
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
  const search = useMemo(() => found ?? createSearchIndex(edition), [found, edition])
  return { search, ready: found !== undefined }
}
