import type { Detachment, DetachmentRule, Faction, Stratagem } from '@/data/records'

export interface ResolvedDetachment {
  name: string
  rules: DetachmentRule[]
  stratagems: Stratagem[]
}

const fold = (name: string) =>
  name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()

/** The chosen detachments with their texts; one that the faction does not know keeps its name alone. */
export function resolveDetachments(
  faction: Faction | null | undefined,
  names: readonly string[] = [],
): ResolvedDetachment[] {
  const known = new Map<string, Detachment>()
  for (const detachment of faction?.detachments ?? []) {
    const key = fold(detachment.name)
    if (!known.has(key)) known.set(key, detachment)
  }
  return names.map((chosen) => {
    const { name = chosen, rules = [], stratagems = [] } = known.get(fold(chosen)) ?? {}
    return { name, rules, stratagems }
  })
}
