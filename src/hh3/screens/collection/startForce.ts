import { ownedModels, ownedPainted } from '@/collection/queries'
import { type Collection, HH3 } from '@/collection/records'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { HH3Data, HH3DetachmentDef, HH3Faction, HH3Unit } from '../../data/records'
import { addDetachment, availableDetachments, detachmentChoices } from '../../lists/detachments'
import { fillOfSlot, type NewForce, newHH3Roster, setFillConfig } from '../../lists/force'
import { armyNamesOf, detachmentDef } from '../../lists/pack'
import type { HH3Detachment, HH3Roster } from '../../lists/records'
import { fillSlot, slotFillBlock, warlordDetachmentShown } from '../../lists/slotFilling'
import { detSlots, expandSlots, fitsSlot, slotRestrictionAllows } from '../../lists/slots'
import { unitFitsRole } from '../../lists/unitTraits'
import { sideOf } from '../words'
import { sizeRange, unitAtSize } from './sizes'

/** Copies of a unit, all of the same size, for which the shelf has enough models. */
export interface FieldableUnit {
  unit: HH3Unit
  size: number
  copies: number
  /** The points of all copies together. */
  points: number
}

export interface FieldableForce {
  units: FieldableUnit[]
  points: number
  datasheets: number
}

const roleOf = ({ roles }: HH3Unit): string => roles[0] ?? ''

/**
 * Splits the models into units of the largest size. The rest becomes a smaller unit if there are enough models for one.
 */
function unitsOf(unit: HH3Unit, owned: number): FieldableUnit[] {
  const { min, max } = sizeRange(unit)
  if (min <= 0 || owned < min) return []
  const most = unit.maxPerArmy ?? Number.POSITIVE_INFINITY
  const full = Math.min(most, Math.floor(owned / max))
  const rest = owned - full * max
  const sizes = [
    { size: max, copies: full },
    { size: rest, copies: full < most && rest >= min && rest < max ? 1 : 0 },
  ]
  return sizes
    .filter(({ copies }) => copies > 0)
    .map(({ size, copies }) => ({ unit, size, copies, points: unitAtSize(unit, size).points * copies }))
}

/** The units of an army list for which the collection has enough models, whichever shelf they are on. */
export function fieldableForce(
  faction: HH3Faction,
  collection: Collection,
  paintedOnly: boolean,
): FieldableForce {
  const owned = paintedOnly ? ownedPainted : ownedModels
  const units = faction.units
    .flatMap((unit) => unitsOf(unit, owned(collection, unit.id, HH3)))
    .sort((a, b) => roleOf(a.unit).localeCompare(roleOf(b.unit)) || a.unit.name.localeCompare(b.unit.name))
  return {
    units,
    points: units.reduce((sum, { points }) => sum + points, 0),
    datasheets: new Set(units.map(({ unit }) => unit)).size,
  }
}

// ---- Starting a force ----

export interface LeftOutUnit extends Pick<FieldableUnit, 'unit' | 'size' | 'copies'> {
  reason: string
}

export interface StartedForce {
  force: HH3Roster
  unplaced: LeftOutUnit[]
  /** Names of the detachments that were added to make room. */
  added: string[]
}

type Item = Pick<FieldableUnit, 'unit' | 'size'>

/** Puts the unit into the detachment's first slot that accepts it. */
function placeInDetachment(
  data: HH3Data,
  force: HH3Roster,
  detachment: HH3Detachment,
  factionId: string,
  { unit, size }: Item,
): HH3Roster | undefined {
  for (const slot of detSlots(data, force, detachment)) {
    // A quick check first: most slots are for other units, and checking all the rules takes long.
    const mayFit =
      slot.factionOnly !== undefined ||
      fitsSlot(unit, slot) ||
      (slot.prime && unitFitsRole(unit, 'High Command'))
    if (!mayFit || fillOfSlot(detachment, slot.slotKey)) continue
    if (slotFillBlock(data, force, detachment, slot, factionId, unit.id) !== undefined) continue
    const filled = fillSlot(data, force, detachment.key, slot.slotKey, factionId, unit.id)
    return setFillConfig(filled, detachment.key, slot.slotKey, unitAtSize(unit, size).config)
  }
  return undefined
}

const isEarned = ({ kind }: HH3DetachmentDef) => kind === 'auxiliary' || kind === 'apex'

const hasSlotFor = (data: HH3Data, def: HH3DetachmentDef, unit: HH3Unit): boolean =>
  expandSlots(def).some(
    (slot) => fitsSlot(unit, slot) && slotRestrictionAllows(unit, slot.restriction, armyNamesOf(data)),
  )

function whyLeftOut(data: HH3Data, force: HH3Roster, unit: HH3Unit): string {
  if (unit.allegiance && unit.allegiance !== force.allegiance) {
    return tr('{allegiance} forces only', { allegiance: sideOf(unit.allegiance) })
  }
  const choices = detachmentChoices(data, force).filter(
    ({ def }) => isEarned(def) && hasSlotFor(data, def, unit),
  )
  if (!choices.length) {
    return tr('no detachment this list can add has a {v} slot', { v: roleOf(unit) || tr('matching') })
  }
  if (choices.some(({ blocked }) => blocked === undefined)) {
    return tr('no slot in the detachments this force can add takes it')
  }
  return choices.every(({ def }) => (def.apexCost ?? 0) > 0)
    ? tr('needs an Apex detachment, which a filled High Command slot earns')
    : tr('needs an Auxiliary detachment, which a filled Command slot earns')
}

/**
 * Creates a force from everything on the shelf that can be fielded. Throws if the data has no detachment to start with.
 */
export function createForceFromShelf(
  data: HH3Data,
  { id: factionId }: HH3Faction,
  { units }: FieldableForce,
  request: NewForce,
): StartedForce {
  let force = newHH3Roster(data, request)
  const added: string[] = []
  const isOpen = new Set(
    force.detachments.flatMap((detachment) =>
      warlordDetachmentShown(data, force, detachment) ? detachment.key : [],
    ),
  )

  const seat = (item: Item): boolean => {
    for (const detachment of force.detachments) {
      const seated = isOpen.has(detachment.key) && placeInDetachment(data, force, detachment, factionId, item)
      if (!seated) continue
      force = seated
      return true
    }
    return false
  }

  /** Adds a detachment that has room for the unit. */
  const earn = (item: Item): boolean => {
    const defs = availableDetachments(data, force)
      .filter((def) => isEarned(def) && hasSlotFor(data, def, item.unit))
      .sort(
        (a, b) =>
          Number(a.kind === 'apex') - Number(b.kind === 'apex') ||
          expandSlots(a).length - expandSlots(b).length,
      )
    for (const def of defs) {
      const grown = addDetachment(data, force, def.id)
      const detachment = grown.detachments.at(-1)!
      const seated = placeInDetachment(data, grown, detachment, factionId, item)
      if (!seated) continue
      isOpen.add(detachment.key)
      added.push(detachmentDef(data, def.id)!.name)
      force = seated
      return true
    }
    return false
  }

  /** Places copies until one doesn't fit. Returns how many are left. */
  const place = (row: Item & { copies: number }, how: (item: Item) => boolean): number => {
    let left = row.copies
    while (left > 0 && how(row)) left -= 1
    return left
  }

  const waiting = units.map((row) => ({ ...row, copies: place(row, seat) })).filter(({ copies }) => copies)
  // Try again: the units placed so far may have unlocked detachments for the rest.
  const unplaced = waiting.flatMap(({ unit, size, copies }) => {
    const left = place({ unit, size, copies }, (item) => seat(item) || earn(item))
    return left ? [{ unit, size, copies: left, reason: whyLeftOut(data, force, unit) }] : []
  })
  return { force, unplaced, added }
}

/** The unit's name with the number of copies: "Line Squad ×2". */
export const nameWithCopies = ({ unit, copies }: Pick<LeftOutUnit, 'unit' | 'copies'>): string =>
  tg(unit.name) + (copies > 1 ? ` ×${copies}` : '')
