import { type EnhancementKind, findEnhancementFor } from '@/w40k/data/enhancements'
import type { Datasheet, PricingTier } from '@/w40k/data/records'
import { pricingFor, rosterFaction } from '@/w40k/data/registry'
import { ELEVENTH_RULES } from '../editions/eleventh'
import { memoByRecord } from '../memo'
import { battleSizeIn } from '../playRules'
import type { Roster, RosterUnit } from '../records'
import { unitData } from '../unitData'
import { unitLoadout } from './defaults'
import { compositionPricedKeys, wargearCost } from './kitCost'
import { costKey } from './nameKeys'
import { compositionAndSizeOf } from './unitSizes'

export type MaybeDatasheet = Datasheet | undefined

export const isAlly = (unit: RosterUnit): boolean => Boolean(unit.alliedFactionId)

const ownTier = (datasheet: MaybeDatasheet, unit: RosterUnit): PricingTier | undefined =>
  pricingFor(datasheet, isAlly(unit))?.[unit.tierIndex]

const plainPrice = (datasheet: MaybeDatasheet, unit: RosterUnit): number =>
  ownTier(datasheet, unit)?.points ?? unit.points

const copyKey = (unit: RosterUnit): string => `${unit.alliedFactionId ?? ''}:${unit.unitId}`

/** The unit's place among the copies of its datasheet, counted from 1; 0 for a unit outside the list. */
function copyNumber(roster: Roster, unit: RosterUnit): number {
  const copies = roster.units.filter((other) => copyKey(other) === copyKey(unit))
  return copies.findIndex((other) => other.uid === unit.uid) + 1
}

/** The price of the nth copy of a datasheet at a size, if that copy costs more than the first ones. */
export function raisedPrice(
  datasheet: Datasheet,
  tierIndex: number,
  allied: boolean,
  copy: number,
): number | undefined {
  const { requisition } = datasheet
  if (!requisition || copy < (requisition.from ?? 1)) return undefined
  const rows = (allied && requisition.alliedPricing) || requisition.pricing || []
  const models = pricingFor(datasheet, allied)?.[tierIndex]?.models
  const same = (row: PricingTier | undefined) => row?.models === models
  const atIndex = rows[tierIndex]
  return ((atIndex && same(atIndex) ? atIndex : rows.find(same)) ?? atIndex ?? rows.at(-1))?.points
}

function basePrice(roster: Roster, unit: RosterUnit, datasheet: MaybeDatasheet): number {
  const copy = datasheet?.requisition ? copyNumber(roster, unit) : 0
  const raised = datasheet && copy ? raisedPrice(datasheet, unit.tierIndex, isAlly(unit), copy) : undefined
  return raised ?? plainPrice(datasheet, unit)
}

/** Which copy of its datasheet the unit is, and how much more it costs than the first; null if it costs no more. */
export function requisitionInfo(
  roster: Roster,
  unit: RosterUnit,
): { copy: number; surcharge: number } | null {
  const datasheet = unitData(roster, unit)
  const surcharge = basePrice(roster, unit, datasheet) - plainPrice(datasheet, unit)
  return surcharge ? { copy: copyNumber(roster, unit), surcharge } : null
}

/** The price of the unit's Enhancement or Upgrade; the stored price if it no longer exists. */
export function enhancementPrice(roster: Roster, unit: RosterUnit, kind: EnhancementKind): number {
  const upgrade = kind === 'Upgrade'
  const name = upgrade ? unit.upgradeName : unit.enhancementName
  if (!name) return 0
  const stored = upgrade ? unit.upgradePoints : unit.enhancementPoints
  const detachment = upgrade ? undefined : unit.enhancementDetachment
  const faction = rosterFaction(roster)
  const found = faction && findEnhancementFor(faction, roster.detachmentNames, name, kind, detachment)
  return (found ? found.item.points : stored) ?? 0
}

function kitPrice(unit: RosterUnit, datasheet: MaybeDatasheet): number {
  if (!datasheet?.composition) return unit.wargearPoints ?? 0
  if (!datasheet.wargear?.length) return 0
  const { composition, size } = compositionAndSizeOf(datasheet, unit)
  return composition
    ? wargearCost(composition, unitLoadout(composition, size, unit.comp), datasheet.wargear)
    : 0
}

export function unitPointsInRoster(roster: Roster, unit: RosterUnit): number {
  const datasheet = unitData(roster, unit)
  let total =
    basePrice(roster, unit, datasheet) +
    enhancementPrice(roster, unit, 'Enhancement') +
    enhancementPrice(roster, unit, 'Upgrade') +
    kitPrice(unit, datasheet)
  for (const item of unit.wargear ?? []) {
    // Skip items that are also loadout options: the loadout's price includes them.
    if (!compositionPricedKeys(datasheet?.composition).has(costKey(item.name))) total += item.points
  }
  return total
}

export const rosterPoints: (roster: Roster) => number = memoByRecord((roster: Roster) =>
  roster.units.reduce((sum, unit) => sum + unitPointsInRoster(roster, unit), 0),
)

/** The Detachment Points that go with a points limit. */
export const defaultDp = (pointsLimit: number): number => battleSizeIn(ELEVENTH_RULES, pointsLimit).dp
