import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { REQUISITIONS, type Requisition, rowWithId } from '@/w40k/data/crusadeTables'
import { unitLoadout } from '../loadout/defaults'
import { hasLoadoutChoices } from '../loadout/edit'
import { rosterPoints } from '../loadout/points'
import { compositionAndSizeOf, hasLargerSize } from '../loadout/unitSizes'
import { memoByRecord } from '../memo'
import type { Roster, RosterUnit } from '../records'
import { enhancementEligibility } from '../rules/cards/enhancementEligibility'
import { enhancementDetachments } from '../rules/openPlay'
import { unitData } from '../unitData'
import { forceCrusadePoints, isShamed } from './cards'
import { type CrusadeList, type CrusadeLogEntry, cardOf, isCrusadeForce } from './records'
import { requisitionCost } from './requisitionCosts'
import { unitCard } from './unitCard'

// A Crusade force as the screens show it.

interface ForceSummary {
  supplyUsed: number
  supplyLimit: number
  /** By how much the units are over the Supply Limit. */
  overSupply: number
  crusadePoints: number
  honoursDue: number
}

export const forceSummary = memoByRecord((roster: CrusadeList): ForceSummary => {
  const { pointsLimit: supplyLimit, units } = roster
  const supplyUsed = rosterPoints(roster)
  return {
    supplyUsed,
    supplyLimit,
    overSupply: Math.max(0, supplyUsed - supplyLimit),
    crusadePoints: forceCrusadePoints(units),
    honoursDue: units.reduce((sum, unit) => sum + cardOf(unit).honoursDue, 0),
  }
})

// ---- Requisitions ----

export interface RequisitionOffer extends Requisition {
  /** The requisition's current cost, in Requisition points. */
  rp: number
  affordable: boolean
  /** Why the requisition can't be bought. */
  blocked?: string
}

function offerOf(roster: Roster, requisition: Requisition, unit?: RosterUnit): RequisitionOffer {
  const rp = requisitionCost(roster, requisition.id, unit?.uid)
  const affordable = isCrusadeForce(roster) && roster.crusade.rp >= rp
  return { ...requisition, rp, affordable, blocked: unit && blockedFor(roster, requisition, unit) }
}

const SUPPLY_REQUISITION = REQUISITIONS.find(({ id }) => id === 'supply') as Requisition
export const UNIT_REQUISITIONS = REQUISITIONS.filter(({ id }) => id !== 'supply')

export const supplyRequisitionOffer = (roster: Roster): RequisitionOffer =>
  offerOf(roster, SUPPLY_REQUISITION)

export const unitRequisitionOffers = (roster: Roster, unit: RosterUnit): RequisitionOffer[] =>
  UNIT_REQUISITIONS.map((requisition) => offerOf(roster, requisition, unit))

/** Whether the unit can have any Enhancement: some datasheets, such as those of Crucible characters, forbid them. */
function canBearAny(roster: Roster, unit: RosterUnit): boolean {
  const cards = enhancementDetachments(roster).flatMap(({ enhancements = [] }) => enhancements)
  return !cards.length || cards.some(enhancementEligibility(roster, unit).mayBear)
}

/** Whether the unit has any wargear to choose from: many datasheets have none. */
function hasOtherWargear(roster: Roster, unit: RosterUnit): boolean {
  const data = unitData(roster, unit)
  const { composition, size } = compositionAndSizeOf(data, unit)
  if (!composition || data?.wargear?.length) return true
  return hasLoadoutChoices({ composition, size, comp: unitLoadout(composition, size, unit.comp) })
}

function blockedFor(roster: Roster, { id }: Requisition, unit: RosterUnit): string | undefined {
  const { card, character, exempt } = unitCard(roster, unit)
  if (id === 'renowned') {
    if (exempt && character) return tr('Not for an EPIC HERO.')
    if (unit.enhancementName) return tr('The unit already has an Enhancement.')
    if (!character) return tr('Only a CHARACTER can take an Enhancement.')
    if (!canBearAny(roster, unit)) return tr('This unit cannot take an Enhancement.')
    if (isShamed(card)) return tr('Not while the unit is Disgraced or bears the Mark of Shame.')
    if (roster.crusade?.battles && !card.honoursDue)
      return tr('Only as the force is first made, or when the unit gains a rank.')
  }
  if (id === 'veterans') {
    if (character) return tr('A CHARACTER already climbs past Battle-hardened.')
    if (card.legendaryVeterans) return tr('Already bought.')
    if (card.xp < 30) return tr('Needs 30 XP.')
  }
  if (id === 'rearm' && !hasOtherWargear(roster, unit)) return tr('The unit has no other wargear.')
  if (id === 'recruits' && !hasLargerSize(unitData(roster, unit), unit))
    return tr('The unit is at its largest size.')
  return id === 'repair' && !card.scars.length ? tr('The unit has no Battle Scar.') : undefined
}

// ---- The log ----

function requisitionLine(req: CrusadeLogEntry['req'], unit: string): string {
  const row = req && rowWithId(REQUISITIONS, req)
  const requisition = row ? tg(row.name) : tr('Requisition')
  return unit ? tr('{requisition} for {unit}', { requisition, unit }) : requisition
}

export function logLine({ kind, result, req, unitName, name, text }: CrusadeLogEntry): string {
  const unit = tg(unitName ?? '')
  switch (kind) {
    case 'start':
      return tr('The Crusade begins.')
    case 'battle':
      if (result === 'win') return tr('Battle won.')
      return result === 'loss' ? tr('Battle lost.') : tr('Battle drawn.')
    case 'requisition':
      return requisitionLine(req, unit)
    case 'honour':
      return tr('{unit} gained {name}', { unit, name: name ? tg(name) : tr('a Battle Honour') })
    case 'scar':
      return tr('{unit} took the scar {name}', { unit, name: tg(name ?? '') })
    case 'removed':
      return tr('{unit} left the force for good', { unit })
    default:
      return text ?? ''
  }
}

export function logRp({ rp = 0 }: CrusadeLogEntry): string {
  if (!rp) return ''
  return rp > 0 ? tr('+{n} RP', { n: rp }) : tr('-{n} RP', { n: -rp })
}
