import { startTransition, useEffect, useState, useSyncExternalStore } from 'react'
import { packedFaction } from '@/w40k/data/packedFactions'
import type { EditionId, Faction } from '@/w40k/data/records'
import { comesWithApp, getEditionFactions, subscribeEditions } from '@/w40k/data/registry'
import { globalSearch } from './globalSearch'
import { readSearchIndex } from './searchIndex'

const NONE: readonly Faction[] = []

/** Long enough to get on, and too short to keep a typed letter waiting. */
const SLICE_MS = 16

let index: readonly Faction[] | undefined

/** Editions that are downloaded have been read whole. */
function searched(edition: EditionId): readonly Faction[] {
  if (!comesWithApp(edition)) return getEditionFactions(edition)
  index ??= readSearchIndex(packedFaction('search')[0] ?? '')
  return index
}

/**
 * The factions of the edition, with what a search reads of them, once their texts are folded: none until then. That
 * takes a phone some time, so it is done bit by bit while the player already types.
 */
export function useSearchedFactions(edition: EditionId): readonly Faction[] {
  const factions = useSyncExternalStore(subscribeEditions, () => searched(edition))
  const [ready, setReady] = useState(NONE)
  useEffect(() => {
    const steps = factions.map((faction) => () => foldTexts(faction))
    let next = 0
    let timer = setTimeout(function goOn() {
      const end = Date.now() + SLICE_MS
      while (next < steps.length && Date.now() < end) steps[next++]?.()
      if (next < steps.length) timer = setTimeout(goOn)
      else startTransition(() => setReady(factions))
    })
    return () => clearTimeout(timer)
  }, [factions])
  return ready === factions ? factions : NONE
}

/** A term that nothing contains is looked for in every text. */
const foldTexts = (faction: Faction) => globalSearch([faction], 'qzqzqz')
