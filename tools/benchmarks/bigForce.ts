/*
 * Builds a roster of a wanted size for measurements by filling the slots of one detachment after
 * another. The primary detachment comes first, and auxiliary or allied ones follow for as long as
 * the unit count is below the size. The roster is handed from call to call as a value, so each
 * step has to work on the result of the one before.
 */
import type { HH3Data, HH3Unit } from '@/hh3/data/records'
import { addDetachment, availableDetachments } from '@/hh3/lists/detachments'
import { detachmentOf, newHH3Roster, setFillConfig, unitCount } from '@/hh3/lists/force'
import { offeredGroups } from '@/hh3/lists/offers'
import type { HH3FillConfig, HH3Roster } from '@/hh3/lists/records'
import { fillSlot, slotCandidates } from '@/hh3/lists/slotFilling'
import { detSlots } from '@/hh3/lists/slots'

const UNITS = 25
export const LEGION = 'sons-of-horus'

/** Chooses the first option in every second group of a unit's options. */
export function configWithOptions(unit: HH3Unit): HH3FillConfig {
  const offers = offeredGroups(unit, undefined, { legion: LEGION }).filter((_, at) => at % 2 === 0)
  return {
    choices: Object.fromEntries(
      offers.flatMap(({ key, choosable }) => (choosable[0] ? [[key, { [choosable[0].name]: 1 }]] : [])),
    ),
  }
}

function fillAll(data: HH3Data, force: HH3Roster, detKey: string, size: number): HH3Roster {
  let filled = force
  // The slots are read once from the roster as it was passed in, while the candidates are looked
  // up again for each slot in the growing roster.
  for (const { slotKey } of detSlots(data, force, detachmentOf(force, detKey)!)) {
    const units = slotCandidates(data, filled, detKey, slotKey)
    // The index moves with the unit count to vary the units: with 3 units placed and 10
    // candidates, 21 % 10 picks index 1. Without candidates the index is 0, which finds nothing,
    // and the slot is skipped below.
    const choice = units[(unitCount(filled) * 7) % Math.max(1, units.length)]
    if (!choice || unitCount(filled) >= size) continue
    filled = fillSlot(data, filled, detKey, slotKey, choice.factionId, choice.unitId)
    filled = setFillConfig(filled, detKey, slotKey, configWithOptions(choice.unit))
  }
  return filled
}

/** A Horus Heresy force of armed units. */
export function bigForce(data: HH3Data, size = UNITS): HH3Roster {
  const empty = newHH3Roster(data, { name: 'F', legion: LEGION, allegiance: 'traitor', pointsLimit: 3000 })
  let force = fillAll(data, empty, 'primary', size)
  while (unitCount(force) < size) {
    const def = availableDetachments(data, force).find(
      ({ kind }) => kind === 'auxiliary' || kind === 'allied',
    )!
    force = addDetachment(data, force, def.id, { legion: 'iron-hands' })
    // The new detachment is found as the last in the array, so this relies on addDetachment
    // appending it.
    force = fillAll(data, force, force.detachments[force.detachments.length - 1]!.key, size)
  }
  return force
}
