import { EFFECT_FILE_FETCHERS } from '@/w40k/data/editions/11e/effects/fetches'
import { filesOnDemand } from './lateFiles'

const files = filesOnDemand(EFFECT_FILE_FETCHERS)

/** Suspends rendering while the file is being fetched (throws the promise, see `filesOnDemand`). */
export const effectFile = (factionId: string): string | undefined => files.read(factionId)?.[0]

/** Returns those of the given factions whose effects haven't been fetched yet. */
export const effectsToFetch = files.missing

/** Fetches the effects of these factions, or of all, before they are needed. Can be called again after a failure. */
export const fetchEffects = files.fetch
