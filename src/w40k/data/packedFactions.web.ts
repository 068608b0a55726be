import { FETCHES } from '@/w40k/data/editions/11e/fetches'
import { lateFiles } from './lateFiles'

type ReadTexts = () => Promise<readonly string[] | undefined>

const files = lateFiles(FETCHES)

/** Characters that players build borrow from any army. */
const FROM_ALL = '"crucible'
const FOR_ALL = 'combat-patrols'

/** An army that hasn't come is no empty one: whatever is being drawn from it waits. Its boxes are put into it as it is read. */
export function packedFaction(id: string): string[] {
  files.read(FOR_ALL)
  return files.read(id) ?? []
}

/** Resolves when these factions are there, or all; a failed fetch can be tried again. */
export const fetchFactions = files.fetch

/** Fetches the factions that stored texts name; all of them where there are no texts to tell, or none can be read. */
export async function fetchFactionsIn(readTexts: ReadTexts): Promise<void> {
  const texts = await readTexts().catch(() => undefined)
  const isNamed = (start: string) => texts?.some((text) => text.includes(start))
  if (!texts || isNamed(FROM_ALL)) return fetchFactions()
  const named = [...FETCHES.keys()].filter((id) => isNamed(`"${id}`))
  if (named.length) await fetchFactions([...named, FOR_ALL])
}
