import { memoizePair } from '@/basics/memoize'
import type { HH3Data, HH3DetachmentDef, HH3Unit } from '../data/records'
import { contingentOf, unitOfFill } from './force'
import { isDetachmentDoubled } from './muster'
import { detachmentDef } from './pack'
import { type HH3Roster, MAIN_CONTINGENT } from './records'
import { effectiveRules } from './rulesInEffect'
import { CONSUL_DELEGATUS, PETTY_WARLORD, SPECIAL_ASSIGNMENT } from './ruleTables'
import { detSlots, slotOf } from './slots'
import type { UnitInSlot } from './unitInSlot'
import { unitHasRule } from './unitTraits'

/** What one contingent has earned with its Command slots and spent on detachments. */
export interface HH3Allowance {
  commandCredits: number
  highCommandCredits: number
  delegatusCredits: number
  auxUsed: number
  apexUsed: number
  /** Auxiliary credits that can still be spent on detachments; never below 0. */
  auxAvailable: number
  apexAvailable: number
  /** Credits already paid towards another tank-only detachment. A Tank Commander brings two for the price of one. */
  tanksPaid: number
  /**
   * Auxiliary credits earned minus all credits spent; below 0 if the contingent has more detachments than it has
   * earned.
   */
  rawAux: number
  rawApex: number
}

const OFFICER = /^officer of the line\s*\((\d+)\)/i

/** The credits that a unit in a Command slot earns: 1, or as many as its rule says. */
export function officerOfTheLine(seat: UnitInSlot): number {
  return Math.max(1, ...effectiveRules(seat).map((rule) => Number(OFFICER.exec(rule.name.trim())?.[1] ?? 1)))
}

const TANK_COMMANDER = /^tank commander\s*\((\d+)\)/i

/** How many tank-only detachments the unit may bring instead of one detachment of any kind. */
export const tankDetachmentsBrought = ({ rules }: HH3Unit): number =>
  Math.max(1, ...rules.map(({ name }) => Number(TANK_COMMANDER.exec(name)?.[1] ?? 1)))

export const isTankDetachment = ({ auxCost, slots }: HH3DetachmentDef): boolean =>
  !!auxCost && slots.every(({ role }) => /^Armour\b/.test(role))

/** The detachment's price in auxiliary credits. If the force gets two for the price of one, each costs half. */
export const auxiliaryCostOf = (
  data: HH3Data,
  force: HH3Roster,
  { name, auxCost = 0 }: HH3DetachmentDef,
): number => (isDetachmentDoubled(data, force, name) ? auxCost / 2 : auxCost)

function worked(data: HH3Data, force: HH3Roster, contingent: string): HH3Allowance {
  let commandCredits = 0
  let highCommandCredits = 0
  let delegatusCredits = 0
  let auxUsed = 0
  let apexUsed = 0
  let [tanks, moreTanks] = [0, 0]
  for (const detachment of force.detachments) {
    if (contingentOf(data, detachment) !== contingent) continue
    const def = detachmentDef(data, detachment.defId)
    const auxCost = def ? auxiliaryCostOf(data, force, def) : 0
    if (def && isTankDetachment(def)) tanks += auxCost
    else auxUsed += auxCost
    apexUsed += def?.apexCost ?? 0
    if (def?.earnsNoCredits) continue
    const slots = detSlots(data, force, detachment)
    for (const fill of detachment.fills) {
      if (fill.advantage === SPECIAL_ASSIGNMENT) continue
      if (fill.advantage === PETTY_WARLORD && /^(?:primary|allied)$/.test(def?.kind ?? '')) commandCredits++
      const role = slotOf(slots, fill.slotKey)?.role ?? fill.role
      const unit = unitOfFill(data, fill)
      if (unit && /Command$/.test(role)) moreTanks += tankDetachmentsBrought(unit) - 1
      if (role === 'High Command') highCommandCredits++
      if (role !== 'Command') continue
      commandCredits += unit ? officerOfTheLine({ data, force, detachment, fill, unit }) : 1
      if (unit && unitHasRule(unit, CONSUL_DELEGATUS)) delegatusCredits++
    }
  }
  // With a Tank Commander, two tank-only detachments cost as much as one. A single one still costs the full price, so
  // round up.
  const pairs = Math.min(Math.ceil(tanks / 2), moreTanks)
  auxUsed = pairs + Math.ceil(auxUsed + Math.max(0, tanks - pairs * 2))
  const rawAux = commandCredits + highCommandCredits - apexUsed - auxUsed
  const rawApex = Math.min(highCommandCredits + delegatusCredits - apexUsed, rawAux)
  return {
    commandCredits,
    highCommandCredits,
    delegatusCredits,
    auxUsed,
    apexUsed,
    auxAvailable: Math.max(0, rawAux),
    tanksPaid: Math.max(0, pairs * 2 - tanks),
    apexAvailable: Math.max(0, rawApex),
    rawAux,
    rawApex,
  }
}

const allowances = memoizePair((_data: HH3Data, _force: HH3Roster) => new Map<string, HH3Allowance>())

export function allowance(data: HH3Data, force: HH3Roster, contingent = MAIN_CONTINGENT): HH3Allowance {
  const known = allowances(data, force)
  const found = known.get(contingent) ?? worked(data, force, contingent)
  known.set(contingent, found)
  return found
}
