import { EFFECTS } from '@/w40k/data/editions/11e/effects/records'

/** The effects of a faction, as JSON text. */
export const effectFile = (factionId: string): string | undefined => EFFECTS.get(factionId)?.()[0]

/** Nothing to fetch: the files are part of the app. */
export const effectsToFetch = (_factionIds: Iterable<string>): string[] => []
export const fetchEffects = async (_factionIds?: Iterable<string>): Promise<void> => {}
