/*
 * Recognises Enhancement rows among a unit's abilities and finds the points that the list pays for
 * one.
 */
import { findEnhancementFor } from '@/w40k/data/enhancements'
import { rosterFaction } from '@/w40k/data/registry'
import type { AbilityRow } from '@/w40k/datasheets/derived/records'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { clusterByAttachment } from '@/w40k/lists/rules/attachment/attachment'

export const isEnhancementRow = ({ tag }: Pick<AbilityRow, 'tag'>): boolean => tag === 'Enhancement'

/** Points that the list pays for an Enhancement of the unit, or of another member of its attached unit. */
export function enhancementRowPoints(
  list: Roster | undefined,
  name: string,
  unit?: RosterUnit,
): number | undefined {
  if (!list || isPatrol(list)) return undefined
  // The holder is looked for in the unit's attached group, or in the whole list if no unit is
  // given, because its detachment is part of the lookup below.
  const family = unit && clusterByAttachment(list, list.units).find((group) => group.includes(unit))
  const holder = (family ?? (unit ? [unit] : list.units)).find((entry) => entry.enhancementName === name)
  const found = findEnhancementFor(
    rosterFaction(list),
    list.detachmentNames,
    name,
    'Enhancement',
    holder?.enhancementDetachment,
  )
  // Undefined, not 0, if nothing is found or the points are still to be determined.
  return found?.kind === 'Enhancement' && !found.item.pointsTbd ? found.item.points : undefined
}
