import { FETCHES } from '@/w40k/data/editions/11e/fetches'

type ReadTexts = () => Promise<readonly string[] | undefined>

const here = new Map<string, string[]>()
const coming = new Map<string, Promise<void>>()

function fetchFile(id: string): Promise<void> {
  const known = coming.get(id)
  if (known) return known
  const fetching = FETCHES.get(id)!().then(
    (file) => void here.set(id, file.default),
    (error) => {
      // The next call tries again.
      coming.delete(id)
      throw error
    },
  )
  coming.set(id, fetching)
  return fetching
}

export function packedFaction(id: string): string[] {
  const records = here.get(id)
  if (records || !FETCHES.has(id)) return records ?? []
  // An army that hasn't come is no empty one. Whatever is being drawn from it waits and is drawn again.
  throw fetchFactions()
}

/** Each file is a script of its own. Resolves when all are there; a failed fetch can be tried again. */
export async function fetchFactions(ids: Iterable<string> = FETCHES.keys()): Promise<void> {
  await Promise.all([...ids].map(fetchFile))
}

/** Characters that players build borrow from any army. */
const FROM_ALL = '"crucible'
const FOR_ALL = 'combat-patrols'

/** Fetches the factions that stored texts name; all of them where there are no texts to tell, or none can be read. */
export async function fetchFactionsIn(readTexts: ReadTexts): Promise<void> {
  const texts = await readTexts().catch(() => undefined)
  const isNamed = (start: string) => texts?.some((text) => text.includes(start))
  if (!texts || isNamed(FROM_ALL)) return fetchFactions()
  const named = [...FETCHES.keys()].filter((id) => isNamed(`"${id}`))
  if (named.length) await fetchFactions([...named, FOR_ALL])
}
