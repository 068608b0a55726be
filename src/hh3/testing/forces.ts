/*
 * Makes rosters for tests and reads parts of them back. A new roster gets a fixed `updatedAt`,
 * then the caller's fields, which come last and so win over both. Filling slots returns a new
 * frozen roster at each step, and the two lookups at the end find a detachment or a fill by its
 * key.
 */
import type { HH3Data } from '../data/records'
import { newHH3Roster } from '../lists/force'
import type { HH3Detachment, HH3Fill, HH3Roster } from '../lists/records'
import { fillSlot, slotCandidates } from '../lists/slotFilling'
import { TEST_PACK } from './pack'
import { deepFreeze } from './records'

/** A frozen force of the test pack, of the Space Wolves unless `fields` say otherwise. */
export const testForce = (fields: Partial<HH3Roster> = {}, data: HH3Data = TEST_PACK): HH3Roster =>
  deepFreeze({
    ...newHH3Roster(data, { name: 'Test', legion: 'space-wolves', allegiance: 'loyalist' }),
    updatedAt: '2020-01-01T00:00:00.000Z',
    ...fields,
  })

/** Puts units into slots of the force. `units` maps slots, such as "primary/Command#0", to names of units. */
export function withUnits(force: HH3Roster, units: Record<string, string>, data = TEST_PACK): HH3Roster {
  // Each entry is placed in the roster that the one before it returned, so the order of `units`
  // can matter. Only the first slash separates the detachment: "primary/Command#0" gives "primary"
  // and "Command#0". If the slot doesn't offer the unit, the first faction that has the name
  // supplies the ids, so a test can also place a unit that doesn't fit. A name that no faction has
  // throws.
  return Object.entries(units).reduce((filled, [place, name]) => {
    const [detKey = '', ...slotKey] = place.split('/')
    const at = slotKey.join('/')
    const fitting = slotCandidates(data, filled, detKey, at).find(({ unit }) => unit.name === name)
    const faction = data.factions.find((entry) => entry.units.some((unit) => unit.name === name))!
    const unit = faction.units.find((entry) => entry.name === name)!
    const { factionId, unitId } = fitting ?? { factionId: faction.id, unitId: unit.id }
    return deepFreeze(fillSlot(data, filled, detKey, at, factionId, unitId))
  }, force)
}

/**
 * The `!` only satisfies the type checker: an unknown key gives undefined.
 */
export const detachmentIn = (force: HH3Roster, key: string): HH3Detachment =>
  force.detachments.find((detachment) => detachment.key === key)!

/**
 * Throws if the detachment is absent, but gives undefined if only the fill is.
 */
export const slotFillOf = (force: HH3Roster, key: string, slotKey: string): HH3Fill =>
  detachmentIn(force, key).fills.find((fill) => fill.slotKey === slotKey)!
