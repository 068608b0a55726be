import { startTransition, useEffect, useState, useSyncExternalStore } from 'react'
import type { EditionId, Faction } from '@/w40k/data/records'
import { getEditionFactions, subscribeEditions } from '@/w40k/data/registry'
import { globalSearch } from './globalSearch'

const NONE: readonly Faction[] = []

/** Long enough to get on, and too short to keep a typed letter waiting. */
const SLICE_MS = 8

/**
 * The factions of the edition, once their records are read and folded: none until then. That takes a phone about a
 * second, so it is done bit by bit while the player already types.
 */
export function useSearchedFactions(edition: EditionId): readonly Faction[] {
  const factions = useSyncExternalStore(subscribeEditions, () => getEditionFactions(edition))
  const [ready, setReady] = useState(NONE)
  useEffect(() => {
    const steps = factions.flatMap((faction) => [() => faction.units, () => foldTexts(faction)])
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
