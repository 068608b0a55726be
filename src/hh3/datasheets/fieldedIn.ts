/*
 * Tests a unit against the slots of each detachment whose gate admits the legion, and collects the
 * matches by role.
 */
import type { HH3Data, HH3Unit } from '../data/records'
import { armyNamesOf, detachmentDefs, gateAdmits } from '../lists/pack'
import { expandSlots, slotRestrictionAllows } from '../lists/slots'
import { unitFitsRole } from '../lists/unitTraits'

export interface FieldedRole {
  role: string
  /** Their names, each once. */
  detachments: readonly string[]
}

/** The detachments that have a slot for the unit, by the role of that slot. */
export function fieldedIn(data: HH3Data, unit: HH3Unit, legion: string | undefined): FieldedRole[] {
  // The sets drop repeats: a detachment with three matching slots of one role is listed once under
  // it.
  const found = new Map<string, Set<string>>()
  const armyNames = armyNamesOf(data)
  for (const def of detachmentDefs(data)) {
    if (!gateAdmits(data, def.gate, legion)) continue
    for (const { role, restriction } of expandSlots(def)) {
      if (!unitFitsRole(unit, role) || !slotRestrictionAllows(unit, restriction, armyNames)) continue
      found.set(role, (found.get(role) ?? new Set()).add(def.name))
    }
  }
  // Maps and sets keep insertion order, so roles and names appear in the order of their first
  // match.
  return [...found].map(([role, detachments]) => ({ role, detachments: [...detachments] }))
}
