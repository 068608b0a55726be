import { memoize, memoizePair } from '@/basics/memoize'
import { wordsWithoutPunctuation } from '@/basics/names'
import type {
  HH3Data,
  HH3DetachmentDef,
  HH3PrimeAdvantage,
  HH3SlotChoice,
  HH3SlotDef,
  HH3Unit,
} from '../data/records'
import { possibleLegionsOf } from './armouries'
import { fillOfSlot, unitOfFill } from './force'
import { detOaths, detSubFaction, oathLegionId, oathNamed } from './muster'
import { groupsOf, pickedOptions } from './optionGroups'
import { advantageNamed, detachmentDef, detachmentDefs } from './pack'
import { type HH3Detachment, type HH3Fill, type HH3Roster, PRIMARY_DETACHMENT_KEY } from './records'
import {
  LOGISTICAL_BENEFIT,
  PRIMARCH_SIRE_RULES,
  type PrimarchSireRule,
  QUESTORIS_MENDICANT,
  RULE_SLOT_GRANTS,
} from './ruleTables'
import { armyWideRulesOf, mayAddSlot } from './terms'
import { fillHasOption, unitFitsRole, unitHasModelType, unitHasRule } from './unitTraits'

/**
 * A place for one unit in a detachment. Slots are calculated, not stored: a stored unit (`HH3Fill`) has the `slotKey`
 * of its slot.
 */
export interface HH3Slot {
  slotKey: string
  role: string
  prime: boolean
  restriction?: string
  /** The army lists that the slot's unit may come from, instead of the detachment's. */
  fillFactions?: readonly string[]
  /** Only units of this army list may fill the slot, whatever their role. */
  factionOnly?: string
  subTypeOnly?: string
  unitLock?: readonly string[]
  noUnique?: true
  /**
   * In a force of the Shattered Legions, only units of the same Legion as the unit that added this slot may fill it.
   */
  ofSurvivors?: true
  /** Units that may fill the slot whatever their role. */
  alsoFor?: readonly string[]
  /** Options with which a unit may fill the slot whatever its role. */
  orWith?: readonly string[]
  orRole?: string
}

const MARK = ' - '

const givesSlots = (line: HH3SlotDef) => !line.gated && line.max > 0

/** Splits "Armour - Predator or Vindicator Only" into the role and the restriction. */
function splitRole({ role, restriction }: HH3SlotDef): { role: string; restriction?: string } {
  const at = role.indexOf(MARK)
  const behind = at < 0 ? undefined : role.slice(at + MARK.length).trim()
  return { role: at < 0 ? role : role.slice(0, at), restriction: (restriction ?? behind) || undefined }
}

const numbered = (count: number, slot: (n: number) => HH3Slot): HH3Slot[] =>
  Array.from({ length: Math.max(0, count) }, (_, n) => slot(n))

const keyStart = ({ role, prime }: HH3SlotDef): string => `${role}${prime ? '+' : ''}#`

function slotOfLine(line: HH3SlotDef, n: number): HH3Slot {
  const { role, restriction } = splitRole(line)
  return {
    slotKey: `${keyStart(line)}${n}`,
    role,
    prime: line.prime ?? false,
    ...(restriction && { restriction }),
    ...(line.fillFactions && { fillFactions: line.fillFactions }),
    ...(line.orWith && { orWith: line.orWith }),
    ...(line.orRole && { orRole: line.orRole }),
  }
}

const printedSlots = memoize((def: HH3DetachmentDef): readonly HH3Slot[] =>
  def.slots
    .filter((line) => givesSlots(line) && !line.per)
    .flatMap((line) => numbered(line.max, (n) => slotOfLine(line, n))),
)

export const expandSlots = (def: HH3DetachmentDef, granted: readonly HH3Slot[] = []): readonly HH3Slot[] =>
  granted.length > 0 ? [...printedSlots(def), ...granted] : printedSlots(def)

const LOGISTICAL_CHOICE: HH3SlotChoice = {
  count: 1,
  excludeRoles: ['High Command', 'Command', 'Warlord', 'Lord of War'],
}

/** The slots whose role the player can choose, if the advantage adds any. */
export const slotChoiceOf = (advantage: HH3PrimeAdvantage): HH3SlotChoice | undefined =>
  advantage.grantsSlotChoice ?? (advantage.name === LOGISTICAL_BENEFIT ? LOGISTICAL_CHOICE : undefined)

/**
 * The roles that the player can choose for the slots that a prime advantage adds, in alphabetical order. Roles with a
 * restriction, such as "Armour - Predator Only", aren't offered.
 */
export function grantRoleChoices(data: HH3Data, force: HH3Roster, advantage: HH3PrimeAdvantage): string[] {
  const choice = slotChoiceOf(advantage)
  if (!choice) return []
  const lines = detachmentDefs(data).flatMap((def) => def.slots.filter(givesSlots))
  const roles = lines.map((line) => line.role).filter((role) => !role.includes(MARK))
  const terms = armyWideRulesOf(data, force)
  return [...new Set(roles)]
    .filter((role) => !choice.excludeRoles.includes(role) && mayAddSlot(terms, role))
    .sort()
}

/** The restriction that all of a role's slots in this detachment share; undefined if they differ. */
export function roleRestriction(def: HH3DetachmentDef | undefined, role: string): string | undefined {
  const lines = (def?.slots ?? []).filter(givesSlots).map(splitRole)
  const shared = new Set(lines.filter((line) => line.role === role).map((line) => line.restriction))
  return shared.size === 1 ? [...shared][0] : undefined
}

function advantageSlots(data: HH3Data, def: HH3DetachmentDef | undefined, fill: HH3Fill): HH3Slot[] {
  const advantage = advantageNamed(data, fill.advantage)
  if (!advantage) return []
  const { name, grantsSlots: fixed } = advantage
  const slots = fixed
    ? numbered(fixed.count, (n) => ({
        slotKey: `${name}:${fixed.role}#${n}`,
        role: fixed.role,
        prime: false,
        ...(fixed.factionOnly && { factionOnly: fixed.factionOnly }),
        ...(fixed.subTypeOnly && { subTypeOnly: fixed.subTypeOnly }),
      }))
    : []
  const choice = slotChoiceOf(advantage)
  const role = fill.advantageRole
  if (!choice || !role) return slots
  const restriction = roleRestriction(def, role)
  const chosen = numbered(choice.count, (n) => ({
    slotKey: `${name}:${role}#${n}`,
    role,
    prime: false,
    ...(restriction && { restriction }),
    ...(choice.fillFactions && { fillFactions: choice.fillFactions }),
    ...(choice.units && { unitLock: choice.units }),
    ...(choice.ofSurvivors && { ofSurvivors: true }),
    ...(choice.noUnique && { noUnique: true }),
  }))
  return [...slots, ...chosen]
}

function ruleSlots(data: HH3Data, fill: HH3Fill): HH3Slot[] {
  const unit = unitOfFill(data, fill)
  if (!unit) return []
  return RULE_SLOT_GRANTS.filter((row) => unitHasRule(unit, row.rule)).flatMap((row) =>
    numbered(row.count, (n) => ({
      slotKey: `${row.rule}:${fill.slotKey}#${n}`,
      role: row.rule,
      prime: false,
      factionOnly: row.faction,
      unitLock: row.units,
    })),
  )
}

/** The slots that the units of a detachment add to it. Two units with the same advantage add its slots only once. */
export function grantedSlots(data: HH3Data, detachment: HH3Detachment): HH3Slot[] {
  const def = detachmentDef(data, detachment.defId)
  const slots = [
    ...detachment.fills.flatMap((fill) => advantageSlots(data, def, fill)),
    ...detachment.fills.flatMap((fill) => ruleSlots(data, fill)),
  ]
  const byKey = new Map<string, HH3Slot>()
  for (const slot of slots) if (!byKey.has(slot.slotKey)) byKey.set(slot.slotKey, slot)
  return [...byKey.values()]
}

const NO_SLOTS: readonly HH3Slot[] = []

const slotsBeforeOaths = memoizePair((data: HH3Data, detachment: HH3Detachment): readonly HH3Slot[] => {
  const def = detachmentDef(data, detachment.defId)
  return def ? expandSlots(def, grantedSlots(data, detachment)) : NO_SLOTS
})

/** The rule of the Primarch who leads his Legion in this force. */
const sireRuleOf = memoizePair((data: HH3Data, force: HH3Roster): PrimarchSireRule | undefined => {
  const units = force.detachments
    .flatMap(({ fills }) => fills)
    .filter(({ factionId }) => factionId === force.legion)
    .map((fill) => unitOfFill(data, fill))
  return PRIMARCH_SIRE_RULES.find(({ rule }) => units.some((unit) => unit && unitHasRule(unit, rule)))
})

const SIRE_TROOPS = 4

/** The slots of the primary detachment, as a Primarch's rule changes them. */
function slotsUnderSire(
  data: HH3Data,
  detachment: HH3Detachment,
  slots: readonly HH3Slot[],
  { units, among = {}, picked, inTransports }: PrimarchSireRule,
): readonly HH3Slot[] {
  const hasPicked = (unit: HH3Unit, { config }: HH3Fill, start: string) =>
    pickedOptions(unit, config).some(
      ({ group, option }) => group.name.startsWith(start) || option.name.startsWith(start),
    )
  const counted = slots.flatMap(({ role, slotKey }) => {
    const fill = role === 'Troops' ? fillOfSlot(detachment, slotKey) : undefined
    const unit = fill && unitOfFill(data, fill)
    if (!unit || (units && !units.includes(unit.name))) return []
    return picked && !hasPicked(unit, fill, picked) ? [] : [unit.name]
  })
  const isThere = ([name, least]: [string, number]) =>
    counted.filter((other) => other === name).length >= least
  if (counted.length < SIRE_TROOPS || !Object.entries(among).every(isThere)) return slots
  return slots.map((slot) => {
    if (inTransports) return slot.role === 'Transport' ? { ...slot, alsoFor: inTransports } : slot
    return slot.role === 'Troops' ? { ...slot, prime: true } : slot
  })
}

/** Numbers for `count` slots: first those that units already hold, then the lowest free ones. */
function numbersLeft(line: HH3SlotDef, count: number, { fills }: HH3Detachment): number[] {
  const start = keyStart(line)
  const held = fills
    .filter(({ slotKey }) => slotKey.startsWith(start))
    .map(({ slotKey }) => Number(slotKey.slice(start.length)))
  const numbers = held.sort((a, b) => a - b).slice(0, count)
  for (let n = 0; numbers.length < count; n++) if (!numbers.includes(n)) numbers.push(n)
  return numbers.sort((a, b) => a - b)
}

/** The slots whose number depends on the units in the force. */
function followingSlots(data: HH3Data, force: HH3Roster, detachment: HH3Detachment): readonly HH3Slot[] {
  const lines = (detachmentDef(data, detachment.defId)?.slots ?? []).filter(({ per }) => per)
  if (!lines.length) return NO_SLOTS
  const units = force.detachments.flatMap(({ fills }) => fills).map((fill) => unitOfFill(data, fill))
  const countOf = (per: NonNullable<HH3SlotDef['per']>): number =>
    'roles' in per
      ? detachment.fills.filter(({ role }) => per.roles.includes(role)).length
      : units.filter((unit) => unit && !unitHasModelType(unit, per.unitsBut)).length
  return lines.flatMap((line) =>
    numbersLeft(line, line.max * countOf(line.per!), detachment).map((n) => slotOfLine(line, n)),
  )
}

/** Lets certain units of the army's list fill slots of another role. */
function opened(data: HH3Data, force: HH3Roster, { defId }: HH3Detachment, slots: readonly HH3Slot[]) {
  const lines = (detachmentDef(data, defId)?.slots ?? []).filter(
    ({ alsoFor }) => alsoFor && alsoFor.legion === force.legion,
  )
  return lines.length
    ? slots.map((slot) => {
        const line = lines.find(({ role }) => role === slot.role)
        return line ? { ...slot, alsoFor: line.alsoFor!.units } : slot
      })
    : slots
}

/** The possible Legions of the unit whose advantage added the slot. */
function kinOfBringer(
  data: HH3Data,
  { fills }: HH3Detachment,
  { slotKey }: HH3Slot,
  survivors: readonly string[],
): readonly string[] {
  const bringer = fills.find(({ advantage }) => advantage && slotKey.startsWith(`${advantage}:`))
  const unit = bringer && unitOfFill(data, bringer)
  return unit ? possibleLegionsOf(unit, bringer.config, survivors) : survivors
}

/** All slots of a detachment, as changed by the army's choices. These choices never change the slots' keys. */
export function detSlots(data: HH3Data, force: HH3Roster, detachment: HH3Detachment): readonly HH3Slot[] {
  const own = slotsBeforeOaths(data, detachment)
  const following = followingSlots(data, force, detachment)
  let slots = opened(data, force, detachment, following.length ? [...own, ...following] : own)
  const sireRule = detachment.key === PRIMARY_DETACHMENT_KEY ? sireRuleOf(data, force) : undefined
  if (sireRule) slots = slotsUnderSire(data, detachment, slots, sireRule)
  const kind = detachmentDef(data, detachment.defId)?.kind
  if (
    kind === 'lord-of-war' &&
    detSubFaction(data, force, detachment).subFactions.includes(QUESTORIS_MENDICANT)
  ) {
    slots = slots.map((slot) => ({ ...slot, prime: true }))
  }
  const { system, oaths } = detOaths(data, force, detachment)
  const survivors = oaths.flatMap((name) => oathLegionId(data, name) ?? [])
  if (survivors.length > 0) {
    slots = slots.map((slot) =>
      slot.ofSurvivors ? { ...slot, fillFactions: kinOfBringer(data, detachment, slot, survivors) } : slot,
    )
  }
  for (const name of oaths) {
    const { slotSwap: swap, unitLock: lock, onlyAdvantage } = oathNamed(system, name) ?? {}
    if (onlyAdvantage) slots = slots.map((slot) => (slot.prime ? slot : { ...slot, prime: true }))
    if (swap && kind && swap.kinds.includes(kind)) {
      const swaps = (slot: HH3Slot) =>
        slot.role === swap.from && !slot.factionOnly && !slot.slotKey.includes(':')
      slots = slots.map((slot) => (swaps(slot) ? { ...slot, role: swap.to } : slot))
    }
    if (lock) {
      const locks = (slot: HH3Slot) => slot.role === lock.role && !slot.factionOnly
      const locked = (slot: HH3Slot) => [...new Set([...(slot.unitLock ?? []), ...lock.units])]
      slots = slots.map((slot) => (locks(slot) ? { ...slot, unitLock: locked(slot) } : slot))
    }
  }
  return slots
}

/** Whether the slot is prime now: an oath or a Primarch may have made it so since it was filled. */
export const isInPrimeSlot = (
  data: HH3Data,
  force: HH3Roster,
  detachment: HH3Detachment,
  fill: HH3Fill,
): boolean => slotOf(detSlots(data, force, detachment), fill.slotKey)?.prime ?? fill.prime

/** A detachment's units, in the order of its slots. An `HH3Fill` is a unit in a slot. */
export function fillsInSlotOrder(data: HH3Data, force: HH3Roster, detachment: HH3Detachment): HH3Fill[] {
  const places = new Map(detSlots(data, force, detachment).map(({ slotKey }, at) => [slotKey, at]))
  const placeOf = ({ slotKey }: HH3Fill) => places.get(slotKey) ?? places.size
  return [...detachment.fills].sort((a, b) => placeOf(a) - placeOf(b))
}

export const slotOf = (slots: readonly HH3Slot[], slotKey: string): HH3Slot | undefined =>
  slots.find((slot) => slot.slotKey === slotKey)

/** Whether the unit may fill a slot of this role. A unit that is only for restricted slots may not fill others. */
export const fitsSlot = (unit: HH3Unit, { role, restriction, alsoFor, orWith, orRole }: HH3Slot): boolean =>
  alsoFor?.includes(unit.name) ||
  ([role, orRole].some((each) => each && unitFitsRole(unit, each)) &&
    (!unit.restrictedOnly || !!restriction)) ||
  (!!orWith && offersOneOf(unit, orWith))

/** Whether the slot admits the unit only with certain options, none of which it has taken. */
export const lacksOptionForSlot = ({ orWith, ...printed }: HH3Slot, unit: HH3Unit, fill: HH3Fill): boolean =>
  !!orWith && !fitsSlot(unit, printed) && !orWith.some((option) => fillHasOption(fill, option))

const offersOneOf = (unit: HH3Unit, names: readonly string[]): boolean =>
  groupsOf(unit).some(({ group }) => group.options.some((option) => names.includes(option.name)))

/* ---- Restrictions ---- */

const foldedUnit = memoize((unit: HH3Unit) => ({
  name: wordsWithoutPunctuation(unit.name),
  roles: unit.roles.map(wordsWithoutPunctuation),
}))

const singular = (words: string) => words.replace(/\b(\w{3,})s\b/g, '$1')

/** The test that units must pass for a restriction such as "Predator or Vindicator Only". */
export function restrictionFilter(
  restriction: string | undefined,
  armyNames?: ReadonlySet<string>,
): (unit: HH3Unit) => boolean {
  if (!restriction) return () => true
  const pieces = restriction
    .replace(/\s*only\s*\.?\s*$/i, '')
    .split(/,|\bor\b/i)
    .map((piece) => wordsWithoutPunctuation(piece).replace(/ units?$/, ''))
    .filter(Boolean)
  const wanted = [...new Set([...pieces, ...pieces.map(singular)])]
  return (unit) => {
    const { name, roles } = foldedUnit(unit)
    return wanted.some((piece) => name.includes(piece) || (roles.includes(piece) && !armyNames?.has(piece)))
  }
}

export const slotRestrictionAllows = (
  unit: HH3Unit,
  restriction: string | undefined,
  armyNames?: ReadonlySet<string>,
): boolean => restrictionFilter(restriction, armyNames)(unit)
