import { FACTION_FILE_FETCHERS } from '@/w40k/data/editions/11e/fetches'
import { filesOnDemand } from './lateFiles'

type ReadTexts = () => Promise<readonly string[] | undefined>

const files = filesOnDemand(FACTION_FILE_FETCHERS)

/** The start of the ids of characters built by players, which can use the data of any faction. */
const CRUCIBLE_ID_START = '"crucible'
const PATROLS_FILE = 'combat-patrols'

/**
 * Returns the contents of a faction's data file. Suspends rendering until that file and the Combat Patrol boxes have
 * been fetched.
 */
export function packedDataFile(id: string): string[] {
  files.read(PATROLS_FILE)
  return files.read(id) ?? []
}

/** Fetches these factions, or all of them. Can be called again after a failure. */
export const fetchFactions = files.fetch

/** Fetches the factions that stored texts name; all factions if the texts are missing or can't be read. */
export async function fetchFactionsNamedIn(readTexts: ReadTexts): Promise<void> {
  const texts = await readTexts().catch(() => undefined)
  const isNamed = (start: string) => texts?.some((text) => text.includes(start))
  if (!texts || isNamed(CRUCIBLE_ID_START)) return fetchFactions()
  const named = [...FACTION_FILE_FETCHERS.keys()].filter((id) => isNamed(`"${id}`))
  if (named.length) await fetchFactions([...named, PATROLS_FILE])
}
