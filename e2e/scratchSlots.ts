/*
 * Finds the first free slot of a force that a unit may fill: detachments are tried in their order,
 * and the result is undefined if no slot fits.
 */
import type { HH3Data, HH3Unit } from '../src/hh3/data/records'
import type { HH3Roster } from '../src/hh3/lists/records'
import { detSlots } from '../src/hh3/lists/slots'

/**
 * A slot counts as taken as soon as one fill of the same detachment has its key; the same key in
 * another detachment doesn't matter.
 */
export function slotsOf(data: HH3Data, force: HH3Roster, unit: HH3Unit) {
  for (const det of force.detachments) {
    for (const slot of detSlots(data, force, det)) {
      if (det.fills.some((f) => f.slotKey === slot.slotKey)) continue
      if (unit.roles.includes(slot.role)) return { det: det.key, key: slot.slotKey }
    }
  }
}
