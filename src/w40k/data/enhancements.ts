/*
 * Finds an enhancement or upgrade by its exact name in a faction's detachments, and returns it
 * with the kind it was found under. A detachment named by the caller is tried first, then the
 * chosen ones, then the rest that are on offer.
 */
import { norm } from '@/basics/names'
import type { Detachment, Enhancement, Faction } from '@/w40k/data/records'

export type EnhancementKind = 'Enhancement' | 'Upgrade'

const itemIn = (detachment: Detachment, kind: EnhancementKind, name: string): Enhancement | undefined =>
  (kind === 'Upgrade' ? detachment.upgrades : detachment.enhancements)?.find((item) => item.name === name)

export function findEnhancementFor(
  faction: Faction | null | undefined,
  detachments: readonly string[] | undefined,
  name: string | null | undefined,
  kind: EnhancementKind = 'Enhancement',
  detachmentName?: string | null,
): { item: Enhancement; kind: EnhancementKind } | undefined {
  if (!name) return undefined
  const all = faction?.detachments ?? []
  const holder = detachmentName ? all.find((row) => row.name === detachmentName) : undefined
  const held = holder && itemIn(holder, kind, name)
  if (held) return { item: held, kind }

  const names = new Set((detachments ?? []).map(norm))
  const chosen = all.filter((row) => names.has(norm(row.name)))
  const inPatrol = chosen.some((row) => row.combatPatrol)
  // One chosen Combat Patrol detachment limits the fallback to Combat Patrol rows; with none
  // chosen, those rows are left out.
  const offered = all.filter((row) => Boolean(row.combatPatrol) === inPatrol)
  const kinds: EnhancementKind[] =
    kind === 'Upgrade' ? ['Upgrade', 'Enhancement'] : ['Enhancement', 'Upgrade']
  // The kind is the outer loop, so the requested kind in a detachment that wasn't chosen beats the
  // other kind in a chosen one.
  for (const wanted of kinds) {
    for (const row of [...chosen, ...offered]) {
      const item = itemIn(row, wanted, name)
      if (item) return { item, kind: wanted }
    }
  }
  return undefined
}
