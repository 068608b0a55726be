/*
 * Matches chosen detachment names to a faction's data through a key from
 * `wordsWithoutPunctuation`. The result has one entry per chosen name, in the same order, repeats
 * included.
 */
import { wordsWithoutPunctuation } from '@/basics/names'
import type { Detachment, DetachmentRule, Faction, Stratagem } from '@/w40k/data/records'

export interface ResolvedDetachment {
  name: string
  rules: DetachmentRule[]
  stratagems: Stratagem[]
}

/** The chosen detachments with their texts; one that the faction doesn't know has only its name. */
export function resolveDetachments(
  faction: Faction | null | undefined,
  names: readonly string[] = [],
): ResolvedDetachment[] {
  const known = new Map<string, Detachment>()
  for (const detachment of faction?.detachments ?? []) {
    const key = wordsWithoutPunctuation(detachment.name)
    // If two detachments share a key, the first one is kept.
    if (!known.has(key)) known.set(key, detachment)
  }
  return names.map((chosen) => {
    // Each default applies on its own, so a known detachment without stratagems still gets an
    // empty array.
    const { name = chosen, rules = [], stratagems = [] } = known.get(wordsWithoutPunctuation(chosen)) ?? {}
    return { name, rules, stratagems }
  })
}
