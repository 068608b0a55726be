/*
 * Ties the detachments that certain units unlock to roles on those units. For every id in
 * `unlocks`, the units that belong to it are found through their node and links, each holder gets
 * the role, and the detachments named for that id then ask for it. The units in the map are
 * changed in place, while the detachments are returned as a new list.
 */
import type { HH3DetachmentDef, HH3Unit } from '@/hh3/data/records'
import type { Node } from '../source/catalogue.ts'
import type { HeresySources } from './catalogues.ts'
import { childrenOf, modifiersOf } from './conditionContext.ts'
import type { ForceChart } from './detachments.ts'
import { categoriesByOption } from './kit.ts'
import { correctedSpelling } from './names.ts'
import type { UnitEntry } from './units.ts'

/** Whether a unit belongs to a category, either always or through one of its options. */
function belongsTo(sources: HeresySources, node: Node, id: string, depth = 0): boolean {
  if (node.id === id || node.linkId === id) return true
  if ((node.categoryLinks ?? []).some(({ targetId }) => targetId === id)) return true
  if (modifiersOf(node).some(({ modifier }) => modifier.field === 'category' && modifier.value === id))
    return true
  // The search goes at most four levels below the starting node. Children whose name begins with
  // "Prime " are left out with everything under them.
  return (
    depth < 4 &&
    childrenOf(sources.tree, node).some(
      (child) => !/^Prime /.test(child.name ?? '') && belongsTo(sources, child, id, depth + 1),
    )
  )
}

/**
 * Some units unlock a detachment for their army. They get an additional role with its name, since detachments are
 * unlocked by roles.
 */
export function lockDetachmentsByRole(
  sources: HeresySources,
  { detachments, unlocks }: ForceChart,
  units: ReadonlyMap<UnitEntry, HH3Unit>,
): HH3DetachmentDef[] {
  const roles = new Map<string, Set<string>>()
  for (const [id, names] of unlocks) {
    const holders = [...units].filter(([{ node, links }]) =>
      [node, ...links].some((each) => belongsTo(sources, each, id)),
    )
    // Without a holder no role is recorded, so these detachments keep their definition unless
    // another id locks them.
    if (!holders.length) continue
    const role = correctedSpelling(sources.tree.target(id)?.name ?? id)
    for (const [{ node }, unit] of holders) {
      if (!unit.roles.includes(role)) unit.roles.push(role)
      const option = sources.tree.target(categoriesByOption(node).get(id))?.name
      if (option) unit.rolesByOption = { ...unit.rolesByOption, [role]: correctedSpelling(option) }
    }
    for (const name of names) roles.set(name, (roles.get(name) ?? new Set()).add(role))
  }
  return detachments.map((def) => {
    const needed = roles.get(def.name)
    return needed && def.disabledByDefault ? { ...def, requiresRole: [...needed] } : def
  })
}
