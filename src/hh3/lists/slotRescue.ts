/*
 * Moves units whose slot key has vanished from the data to free slots of the same detachment, and
 * lists where a unit could be fielded. For each stranded unit, rescued asks takes about the free
 * slots; only the slot's own terms count there, not allegiance or limits per army. Whatever needs
 * no move is returned as the same object, so callers can compare by reference.
 */
import type { HH3Data, HH3Unit } from '../data/records'
import { unitOfFill } from './force'
import {
  armyNamesOf,
  detachmentDef,
  detachmentDefs,
  drawsSharedAstartes,
  gateAdmits,
  LEGIONS_SHARED_LIST,
} from './pack'
import type { HH3Detachment, HH3Fill, HH3Roster } from './records'
import { detSlots, expandSlots, fitsSlot, type HH3Slot, slotRestrictionAllows } from './slots'
import { isUnique } from './unitTraits'

/** Whether a slot admits a unit that is already in the force. */
function takes(data: HH3Data, slot: HH3Slot, fill: HH3Fill, unit: HH3Unit): boolean {
  if (slot.unitLock && !slot.unitLock.includes(unit.name)) return false
  // Such a slot is decided by army list alone, so the role test below must not be reached.
  if (slot.factionOnly) return slot.factionOnly === fill.factionId
  return (
    fitsSlot(unit, slot) &&
    slotRestrictionAllows(unit, slot.restriction, armyNamesOf(data)) &&
    (!slot.fillFactions || slot.fillFactions.includes(fill.factionId)) &&
    !(slot.noUnique && isUnique(unit))
  )
}

function rescued(data: HH3Data, force: HH3Roster, detachment: HH3Detachment): HH3Detachment {
  if (!detachmentDef(data, detachment.defId)) return detachment
  const slots = detSlots(data, force, detachment)
  const keys = new Set(slots.map((slot) => slot.slotKey))
  if (detachment.fills.every((fill) => keys.has(fill.slotKey))) return detachment
  // Each new slot is added to this set at once; otherwise two stranded units could land in the
  // same one.
  const taken = new Set(detachment.fills.map((fill) => fill.slotKey))
  const fills = detachment.fills.map((fill) => {
    const unit = keys.has(fill.slotKey) ? undefined : unitOfFill(data, fill)
    if (!unit) return fill
    const free = slots.filter((slot) => !taken.has(slot.slotKey) && takes(data, slot, fill, unit))
    // Prefers a slot with the same prime status, then takes the first that fits. With none free,
    // the unit keeps its old key and isn't lost.
    const slot = free.find((entry) => entry.prime === fill.prime) ?? free[0]
    if (!slot) return fill
    taken.add(slot.slotKey)
    return { ...fill, slotKey: slot.slotKey, role: slot.role, prime: slot.prime }
  })
  return fills.some((fill, at) => fill !== detachment.fills[at]) ? { ...detachment, fills } : detachment
}

/**
 * After a data update, moves units whose slots no longer exist to other slots that fit. This doesn't count as the
 * player's edit.
 */
export function rescueSlots(data: HH3Data, force: HH3Roster): HH3Roster {
  const detachments = force.detachments.map((detachment) => rescued(data, force, detachment))
  return detachments.some((detachment, at) => detachment !== force.detachments[at])
    ? { ...force, detachments }
    : force
}

export interface FieldedRole {
  role: string
  detachments: string[]
}

/** The roles in which a unit of `list` can fight for this Legion, each with the detachments that have a slot for it. */
export function fieldedIn(
  data: HH3Data,
  unit: HH3Unit,
  legion: string | undefined,
  list = legion ?? LEGIONS_SHARED_LIST,
): FieldedRole[] {
  // Gates are tested against the Legion only if both it and the list draw on the shared units;
  // otherwise the list itself counts.
  const home = [legion, list].every((id) => drawsSharedAstartes(data, id)) ? legion : list
  const found = new Map<string, Set<string>>()
  for (const def of detachmentDefs(data)) {
    for (const slot of expandSlots(def)) {
      const { role, restriction, fillFactions } = slot
      if (!gateAdmits(data, def.gate, fillFactions ? legion : home)) continue
      if (fillFactions && !fillFactions.includes(list)) continue
      if (!fitsSlot(unit, slot) || !slotRestrictionAllows(unit, restriction, armyNamesOf(data))) continue
      // The set names a detachment once per role, even if several of its slots fit.
      found.set(role, (found.get(role) ?? new Set()).add(def.name))
    }
  }
  return [...found].map(([role, names]) => ({ role, detachments: [...names] }))
}
