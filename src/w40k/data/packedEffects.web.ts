import { EFFECT_FETCHES } from '@/w40k/data/editions/11e/effects/fetches'
import { filesOnDemand } from './lateFiles'

const files = filesOnDemand(EFFECT_FETCHES)

/** Suspends rendering while the file is being fetched (throws the promise, see `filesOnDemand`). */
export const effectFile = (factionId: string): string | undefined => files.read(factionId)?.[0]

/** The factions among these whose file hasn't been fetched yet. */
export const missingEffects = files.missing

/** Fetches these factions' files ahead, or all. A failed fetch can be tried again. */
export const fetchEffects = files.fetch
