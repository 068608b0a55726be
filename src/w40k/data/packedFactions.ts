import { FACTION_FILE_READERS } from '@/w40k/data/editions/11e/records'

/** The contents of a faction's data file. */
export const packedDataFile = (id: string): string[] => FACTION_FILE_READERS.get(id)?.() ?? []

/** Nothing to fetch: the records are part of the app. */
export const fetchFactions = async (): Promise<void> => {}
export const fetchFactionsNamedIn = async (
  _readTexts: () => Promise<readonly string[] | undefined>,
): Promise<void> => {}
