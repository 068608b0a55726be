import { memoize, memoizePair } from '@/basics/memoize'
import { joinWithColon, tr } from '@/i18n/tr'
import type { HH3Data, HH3DetachmentDef, HH3Faction, HH3Unit } from '../data/records'
import { alliedLegionAllowed, detachmentDraw } from './detachments'
import {
  detachmentOf,
  detListOf,
  fillOfSlot,
  setFillConfig,
  setFillNotes,
  unitOfFill,
  withDetachment,
} from './force'
import { detOaths, detSubFaction, oathChoiceBlocks } from './muster'
import { armyNamesOf, detachmentDef, factionById, gateAdmits, LEGIONS_SHARED_LIST, unitById } from './pack'
import type { HH3Detachment, HH3Fill, HH3FillConfig, HH3Roster } from './records'
import { RULE_ARMY_CAPS, RULE_SLOT_GRANTS, SPECIAL_ASSIGNMENT } from './ruleTables'
import { detSlots, fitsSlot, type HH3Slot, lacksOptionForSlot, restrictionFilter, slotOf } from './slots'
import { armyWideRulesOf, maxDetachmentCopies, primaryDetachmentRefusal } from './terms'
import { fillHasOption, isUnique, unitFitsRole, unitHasRule, unitHasSubType } from './unitTraits'

export const WARLORD_DETACHMENT_MIN_POINTS = 3000

/* ---- What the force already fields ---- */

const fillsByUnit = memoize((force: HH3Roster): ReadonlyMap<string, number> => {
  const counts = new Map<string, number>()
  for (const { unitId } of force.detachments.flatMap((detachment) => detachment.fills)) {
    counts.set(unitId, (counts.get(unitId) ?? 0) + 1)
  }
  return counts
})

const cappedCarriers = memoizePair((data: HH3Data, force: HH3Roster): ReadonlyMap<string, number> => {
  const fills = force.detachments.flatMap((detachment) => detachment.fills)
  const carries = (fill: HH3Fill, rule: string) => {
    const unit = unitOfFill(data, fill)
    return unit !== undefined && (unitHasRule(unit, rule) || fillHasOption(fill, rule))
  }
  return new Map(RULE_ARMY_CAPS.map(({ rule }) => [rule, fills.filter((fill) => carries(fill, rule)).length]))
})

/** How many units of the force have a rule that is limited per army. */
export const unitCountWithLimitedRule = (data: HH3Data, force: HH3Roster, rule: string): number =>
  cappedCarriers(data, force).get(rule) ?? 0

/* ---- Which unit may fill a slot ---- */

/**
 * Why a unit can't fill a slot. The text is only made when needed: hundreds of units are checked for one slot, and few
 * reasons are ever shown.
 */
type Refusal = (() => string) | undefined

export const wrongAllegianceText = (unit: HH3Unit): string =>
  tr('{name} fights for the {v} cause only', {
    name: unit.name,
    v: unit.allegiance === 'loyalist' ? tr('Loyalist') : tr('Traitor'),
  })

/** Why the detachment's provenance, or the Legions chosen for it, don't allow the unit. */
export function provenanceRefusal(
  data: HH3Data,
  force: HH3Roster,
  detachment: HH3Detachment,
  { name, subFactionGate, oathGate }: HH3Unit,
): Refusal {
  const legions = oathGate ? detOaths(data, force, detachment).oaths : []
  if (oathGate && legions.length > 0 && !legions.includes(oathGate)) {
    return () => joinWithColon(name, tr('{oathGate} only', { oathGate }))
  }
  if (!subFactionGate || detSubFaction(data, force, detachment).subFactions.includes(subFactionGate)) return
  return () => joinWithColon(name, tr('{subFactionGate} armies only', { subFactionGate }))
}

/** Returns a function that tells why a unit may not fill the slot. What is the same for all units is computed once. */
function slotRules(
  data: HH3Data,
  force: HH3Roster,
  detachment: HH3Detachment,
  slot: HH3Slot,
): (factionId: string, unit: HH3Unit) => Refusal {
  const { role, factionOnly, subTypeOnly, unitLock, fillFactions, restriction } = slot
  const fielded = fillsByUnit(force)
  const fullCaps = RULE_ARMY_CAPS.filter(
    ({ rule, cap }) => unitCountWithLimitedRule(data, force, rule) >= cap,
  )

  const lockRefusal = (unit: HH3Unit): Refusal => {
    if (!unitLock || unitLock.includes(unit.name)) return
    return () => tr('only {join} may fill this slot', { join: unitLock.join(tr(' or ')) })
  }

  const granted = (factionId: string, unit: HH3Unit): Refusal => {
    const { name } = unit
    if (factionId !== factionOnly) {
      return () => tr('{name} is not from the {factionOnly} list', { name, factionOnly })
    }
    if (subTypeOnly && !unitHasSubType(unit, subTypeOnly)) {
      return () => tr('{name} is not a {subTypeOnly} model', { name, subTypeOnly })
    }
    return lockRefusal(unit)
  }

  const terms = armyWideRulesOf(data, force)
  const satisfies = restrictionFilter(restriction, armyNamesOf(data))
  const [oathBlock] = factionOnly ? [] : oathChoiceBlocks(data, force, detachment, role)
  const draw = fillFactions ?? detachmentDraw(data, force, detachment)
  const isLordOfWar = detachmentDef(data, detachment.defId)?.kind === 'lord-of-war'

  const outside = (name: string): string => {
    if (fillFactions) return tr('{name} is not from a list this slot may draw from', { name })
    if (!isLordOfWar) return tr("{name} is outside this detachment's army list", { name })
    return tr(
      'every unit in a Lord of War Detachment comes from one army list, and this one already draws {v}',
      { v: draw[0] },
    )
  }

  const printed = (factionId: string, unit: HH3Unit): Refusal => {
    const { name } = unit
    const fits = fitsSlot(unit, slot) || (isPrimeCommand(slot) && unitFitsRole(unit, 'High Command'))
    if (!fits) return () => tr('{name} is not a {role} choice', { name, role })
    if (!satisfies(unit)) return () => tr('{name} does not satisfy {restriction}', { name, restriction })
    const locked = lockRefusal(unit)
    if (locked) return locked
    if (oathBlock) return () => oathBlock
    if (!draw.includes(factionId)) return () => outside(name)
    if (slot.noUnique && isUnique(unit)) {
      return () => tr('{name} is a unique unit and may not fill this slot', { name })
    }
  }

  return (factionId, unit) => {
    const refusal =
      (factionOnly ? granted(factionId, unit) : printed(factionId, unit)) ??
      provenanceRefusal(data, force, detachment, unit) ??
      primaryDetachmentRefusal(terms, unit)
    if (refusal) return refusal
    const { name, maxPerArmy } = unit
    if (unit.allegiance && unit.allegiance !== force.allegiance) return () => wrongAllegianceText(unit)
    if (maxPerArmy !== undefined && (fielded.get(unit.id) ?? 0) >= maxPerArmy) {
      return () => tr('{name} is limited to {maxPerArmy} per army', { name, maxPerArmy })
    }
    const full = fullCaps.find(({ rule }) => unitHasRule(unit, rule))
    if (!full) return
    const { rule: ruleName, cap } = full
    return () =>
      cap === 1
        ? tr('an army may include only one model with {ruleName}', { ruleName })
        : tr('an army may include only {cap} models with {ruleName}', { cap, ruleName })
  }
}

const isPrimeCommand = (slot: HH3Slot) => slot.prime && slot.role === 'Command'

/**
 * Why a unit can't be put into the slot; undefined if it can. A unit that is already in the slot still counts towards
 * limits such as "1 per army".
 */
export function slotFillBlock(
  data: HH3Data,
  force: HH3Roster,
  detachment: HH3Detachment,
  slot: HH3Slot,
  factionId: string,
  unitId: string,
): string | undefined {
  const unit = unitById(data, factionId, unitId)
  if (!unit) return tr('unknown unit {factionId}/{unitId}', { factionId, unitId })
  return slotRules(data, force, detachment, slot)(factionId, unit)?.()
}

export interface SlotCandidate {
  factionId: string
  unitId: string
  unit: HH3Unit
  /** False if the unit is from the army list that all Legions share. */
  legionUnit: boolean
  listName: string
}

const listsFor = (data: HH3Data, force: HH3Roster, detachment: HH3Detachment, slot: HH3Slot) =>
  slot.factionOnly ? [slot.factionOnly] : (slot.fillFactions ?? detachmentDraw(data, force, detachment))

/** Alphabetical positions of all unit names, since comparing names is slow on a phone. Equal names share one. */
const alphabet = memoize((data: HH3Data): ReadonlyMap<string, number> => {
  const names = new Set(data.factions.flatMap((faction) => faction.units.map((unit) => unit.name)))
  return new Map([...names].sort((a, b) => a.localeCompare(b)).map((name, at) => [name, at]))
})

/** The units that may fill a slot: the legion's own first, each group by name. */
export function slotCandidates(
  data: HH3Data,
  force: HH3Roster,
  detKey: string,
  slotKey: string,
): SlotCandidate[] {
  const detachment = detachmentOf(force, detKey)
  const slot = detachment && slotOf(detSlots(data, force, detachment), slotKey)
  if (!slot) return []
  const refusal = slotRules(data, force, detachment, slot)
  const found = listsFor(data, force, detachment, slot).flatMap((factionId): SlotCandidate[] => {
    const faction = factionById(data, factionId)
    const units = faction?.units.filter((unit) => !refusal(factionId, unit)) ?? []
    const legionUnit = factionId !== LEGIONS_SHARED_LIST
    return units.map((unit) => ({
      factionId,
      unitId: unit.id,
      unit,
      legionUnit,
      listName: faction!.name,
    }))
  })
  const places = alphabet(data)
  const placeOf = ({ unit }: SlotCandidate) => places.get(unit.name)!
  return found.sort((a, b) => Number(b.legionUnit) - Number(a.legionUnit) || placeOf(a) - placeOf(b))
}

function hasCandidate(data: HH3Data, force: HH3Roster, detachment: HH3Detachment, slot: HH3Slot): boolean {
  const refusal = slotRules(data, force, detachment, slot)
  return listsFor(data, force, detachment, slot).some((factionId) =>
    factionById(data, factionId)?.units.some((unit) => !refusal(factionId, unit)),
  )
}

/** The army lists that have a unit for at least one slot of this allied detachment. */
export const alliedLists = (data: HH3Data, force: HH3Roster, def: HH3DetachmentDef): HH3Faction[] =>
  data.factions.filter(({ id: legion }) => {
    if (!alliedLegionAllowed(force, legion) || !gateAdmits(data, def.gate, legion)) return false
    const allied: HH3Detachment = { key: def.id, defId: def.id, fills: [], legion }
    return detSlots(data, force, allied).some((slot) => hasCandidate(data, force, allied, slot))
  })

/** Whether the contingent's army list has a unit for at least one slot of the detachment. */
export function canBeFilled(
  data: HH3Data,
  force: HH3Roster,
  def: HH3DetachmentDef,
  ally?: HH3Detachment,
): boolean {
  if (def.kind === 'allied') return alliedLists(data, force, def).length > 0
  const { id } = def
  const ofAlly = ally && { legion: detListOf(force, ally), linkedTo: ally.key }
  const added: HH3Detachment = { key: id, defId: id, fills: [], ...ofAlly }
  return detSlots(data, force, added).some((slot) => hasCandidate(data, force, added, slot))
}

/**
 * Whether to show a detachment: an empty warlord detachment is only shown if the army has a unit that could lead it.
 */
export function warlordDetachmentShown(data: HH3Data, force: HH3Roster, detachment: HH3Detachment): boolean {
  if (detachmentDef(data, detachment.defId)?.kind !== 'warlord' || detachment.fills.length > 0) return true
  if (force.pointsLimit < WARLORD_DETACHMENT_MIN_POINTS) return false
  if (!maxDetachmentCopies(armyWideRulesOf(data, force), { id: detachment.defId, kind: 'warlord' }))
    return false
  return detSlots(data, force, detachment).some(
    (slot) => slot.role === 'Warlord' && hasCandidate(data, force, detachment, slot),
  )
}

/* ---- Filling, clearing, copying ---- */

/** Puts the unit into the slot, or throws the reason why it can't go there. */
export function fillSlot(
  data: HH3Data,
  force: HH3Roster,
  detKey: string,
  slotKey: string,
  factionId: string,
  unitId: string,
): HH3Roster {
  const detachment = detachmentOf(force, detKey)
  if (!detachment) throw new Error(`no detachment ${detKey}`)
  const def = detachmentDef(data, detachment.defId)
  if (!def) throw new Error(`no def for ${detKey}`)
  const slot = slotOf(detSlots(data, force, detachment), slotKey)
  if (!slot) throw new Error(`no slot ${slotKey} in ${def.name}`)
  if (fillOfSlot(detachment, slotKey)) throw new Error(`slot ${slotKey} is already filled`)
  const unit = unitById(data, factionId, unitId)
  if (!unit) throw new Error(`unknown unit ${factionId}/${unitId}`)
  const block = slotFillBlock(data, force, detachment, slot, factionId, unitId)
  if (block !== undefined) throw new Error(block)

  const assigned =
    !slot.factionOnly &&
    isPrimeCommand(slot) &&
    !unitFitsRole(unit, 'Command') &&
    unitFitsRole(unit, 'High Command')
  const fill: HH3Fill = {
    slotKey,
    role: slot.role,
    prime: slot.prime,
    factionId,
    unitId,
    ...(assigned && { advantage: SPECIAL_ASSIGNMENT }),
  }
  return withDetachment(force, detKey, (old) => ({ ...old, fills: [...old.fills, fill] }))
}

/** Removes the unit from a slot, together with the slots that only this unit had added. */
export function clearSlot(force: HH3Roster, detKey: string, slotKey: string): HH3Roster {
  const brought = RULE_SLOT_GRANTS.map((row) => `${row.rule}:${slotKey}#`)
  return withDetachment(force, detKey, (detachment) => {
    const cleared = fillOfSlot(detachment, slotKey)
    if (!cleared) return detachment
    const rest = detachment.fills.filter((fill) => fill !== cleared)
    const { advantage } = cleared
    const goes =
      advantage && !rest.some((fill) => fill.advantage === advantage)
        ? [...brought, `${advantage}:`]
        : brought
    return { ...detachment, fills: rest.filter((fill) => !goes.some((key) => fill.slotKey.startsWith(key))) }
  })
}

/**
 * Copies a unit's configuration. Leaves out a weapon from a prime advantage, since the copy doesn't get the advantage.
 */
const copiedConfig = (config: HH3FillConfig): HH3FillConfig => {
  const copy: HH3FillConfig = JSON.parse(JSON.stringify(config))
  if (!copy.choices) return copy
  const kept = Object.entries(copy.choices).filter(([key]) => !key.startsWith('adv:'))
  return { ...copy, choices: Object.fromEntries(kept) }
}

/** An error is `final` if another detachment wouldn't help either. */
export type DuplicateFillResult =
  | { roster: HH3Roster; detKey: string; slotKey: string; error?: undefined }
  | { error: string; final?: true; roster?: undefined }

/**
 * Copies the unit in this slot into the next free slot that it may fill: first in the same detachment, then in the
 * others.
 */
export function duplicateFill(
  data: HH3Data,
  force: HH3Roster,
  detKey: string,
  slotKey: string,
): DuplicateFillResult {
  const own = detachmentOf(force, detKey)
  const source = fillOfSlot(own, slotKey)
  const unit = source && unitOfFill(data, source)
  if (!own || !source || !unit) {
    return { error: tr('That unit is no longer in this force.'), final: true }
  }
  const { factionId, unitId, config, notes, role } = source

  // The slot of the original unit. If even this slot refuses a copy, the army can't have another of these units.
  const taken = slotOf(detSlots(data, force, own), slotKey)
  const limit = taken && slotFillBlock(data, force, own, taken, factionId, unitId)
  let reason: string | undefined
  for (const detachment of [own, ...force.detachments.filter((other) => other !== own)]) {
    if (!warlordDetachmentShown(data, force, detachment)) continue
    const free = detSlots(data, force, detachment).filter(
      (slot) => !fillOfSlot(detachment, slot.slotKey) && !lacksOptionForSlot(slot, unit, source),
    )
    // Prefer slots that aren't prime, then slots of the same role: a copied tank shouldn't take an officer's Command
    // slot, even if it may.
    const rank = (slot: HH3Slot) => (slot.prime ? 2 : 0) + (slot.role === role ? 0 : 1)
    for (const slot of free.sort((one, two) => rank(one) - rank(two))) {
      const block = slotFillBlock(data, force, detachment, slot, factionId, unitId)
      if (block !== undefined) {
        // Only report the refusal of a slot that fits the unit's role and army list.
        const lists = listsFor(data, force, detachment, slot)
        if (slot.role === role && lists.includes(factionId)) reason ??= block
        continue
      }
      const at = [detachment.key, slot.slotKey] as const
      let roster = fillSlot(data, force, ...at, factionId, unitId)
      if (config) roster = setFillConfig(roster, ...at, copiedConfig(config))
      if (notes) roster = setFillNotes(roster, ...at, notes)
      return { roster, detKey: at[0], slotKey: at[1] }
    }
  }
  if (limit !== undefined) return { error: limit, final: true }
  const none = tr(
    'No free {role} slot is left for another {name}. Add a detachment that has one, then try again.',
    { role, name: unit.name },
  )
  return { error: reason ?? none }
}
