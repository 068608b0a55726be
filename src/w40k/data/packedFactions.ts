import { RECORDS } from '@/w40k/data/editions/11e/records'

/** The contents of a faction's data file. */
export const packedDataFile = (id: string): string[] => RECORDS.get(id)?.() ?? []

/** Nothing to fetch: the records are part of the app. */
export const fetchFactions = async (): Promise<void> => {}
export const fetchFactionsIn = async (
  _readTexts: () => Promise<readonly string[] | undefined>,
): Promise<void> => {}
