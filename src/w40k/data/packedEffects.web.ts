import { EFFECT_FETCHES } from '@/w40k/data/editions/11e/effects/fetches'

const here = new Map<string, string | undefined>()
const coming = new Map<string, Promise<void>>()

function fetchFile(factionId: string, load: () => Promise<{ default: string[] }>): Promise<void> {
  const known = coming.get(factionId)
  if (known) return known
  const fetching = load().then(
    (file) => void here.set(factionId, file.default[0]),
    (error) => {
      // The next call tries again.
      coming.delete(factionId)
      throw error
    },
  )
  coming.set(factionId, fetching)
  return fetching
}

/** A file is a script of its own. Whatever is drawn from one that hasn't come waits and is drawn again. */
export function effectFile(factionId: string): string | undefined {
  const load = EFFECT_FETCHES.get(factionId)
  if (!load || here.has(factionId)) return here.get(factionId)
  throw fetchFile(factionId, load)
}

/** The factions among these whose file hasn't come. */
export const missingEffects = (factionIds: Iterable<string>): string[] =>
  [...new Set(factionIds)].filter((id) => EFFECT_FETCHES.has(id) && !here.has(id))

/** Fetches their files ahead. A failed fetch can be tried again. */
export async function fetchEffects(factionIds: Iterable<string>): Promise<void> {
  await Promise.all(missingEffects(factionIds).map((id) => fetchFile(id, EFFECT_FETCHES.get(id)!)))
}
