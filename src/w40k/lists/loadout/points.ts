import type { Composition, Datasheet, EditionId, PricingTier } from '@/w40k/data/records'
import {
  type EnhancementKind,
  findEnhancementFor,
  pricingFor,
  rosterEdition,
  rosterFaction,
} from '@/w40k/data/registry'
import { ELEVENTH } from '../editions/eleventh'
import { memoByRecord } from '../memo'
import { sizeAt } from '../play'
import type { Roster, RosterUnit, UnitComp } from '../records'
import { unitData } from '../unitData'
import { costKey } from './composition'
import { defaultComp, unitLoadout } from './defaults'
import { unresolvedPicks } from './migrate'
import { type DefaultLoadout, loadoutKey, savedLoadout } from './savedLoadouts'
import { compositionPricedKeys, wargearCost } from './summary'
import { rosterShape, shapeOf } from './tiers'

type Sheet = Datasheet | undefined

// ---- What a unit costs in its list, at today's prices ----

/** The points that the record itself holds. */
export function unitPoints(unit: RosterUnit, base: number = unit.points): number {
  const wargear = (unit.wargear ?? []).reduce((sum, item) => sum + item.points, 0)
  return (
    base + (unit.enhancementPoints ?? 0) + (unit.upgradePoints ?? 0) + wargear + (unit.wargearPoints ?? 0)
  )
}

const isAlly = (unit: RosterUnit): boolean => Boolean(unit.alliedFactionId)

const ownTier = (datasheet: Sheet, unit: RosterUnit): PricingTier | undefined =>
  pricingFor(datasheet, isAlly(unit))?.[unit.tierIndex]

const plainPrice = (datasheet: Sheet, unit: RosterUnit): number =>
  ownTier(datasheet, unit)?.points ?? unit.points

const copyKey = (unit: RosterUnit): string => `${unit.alliedFactionId ?? ''}:${unit.unitId}`

/** The unit's place among the copies of its datasheet, counted from 1; 0 for a unit outside the list. */
function copyNumber(roster: Roster, unit: RosterUnit): number {
  const copies = roster.units.filter((other) => copyKey(other) === copyKey(unit))
  return copies.findIndex((other) => other.uid === unit.uid) + 1
}

function basePrice(roster: Roster, unit: RosterUnit, datasheet: Sheet): number {
  const plain = plainPrice(datasheet, unit)
  const requisition = datasheet?.requisition
  if (!requisition) return plain
  const copy = copyNumber(roster, unit)
  if (!copy || copy < (requisition.from ?? 1)) return plain
  const rows = requisition.pricing ?? []
  const models = ownTier(datasheet, unit)?.models
  const same = (row: PricingTier | undefined) => row?.models === models
  const atIndex = rows[unit.tierIndex]
  const row = (atIndex && same(atIndex) ? atIndex : rows.find(same)) ?? atIndex ?? rows.at(-1)
  return row?.points ?? plain
}

/** The copy that is priced up, and by how much. */
export function requisitionInfo(
  roster: Roster,
  unit: RosterUnit,
): { copy: number; surcharge: number } | null {
  const datasheet = unitData(roster, unit)
  const surcharge = basePrice(roster, unit, datasheet) - plainPrice(datasheet, unit)
  return surcharge ? { copy: copyNumber(roster, unit), surcharge } : null
}

/** The price of the unit's Enhancement or Upgrade; what the record holds stands in for one that is gone. */
export function pickPrice(roster: Roster, unit: RosterUnit, kind: EnhancementKind): number {
  const [name, stored, detachment] =
    kind === 'Enhancement'
      ? [unit.enhancementName, unit.enhancementPoints, unit.enhancementDetachment]
      : [unit.upgradeName, unit.upgradePoints]
  if (!name) return 0
  const faction = rosterFaction(roster)
  const found = faction && findEnhancementFor(faction, roster.detachmentNames, name, kind, detachment)
  return (found ? found.item.points : stored) ?? 0
}

function kitPrice(unit: RosterUnit, datasheet: Sheet): number {
  if (!datasheet?.composition) return unit.wargearPoints ?? 0
  if (!datasheet.wargear?.length) return 0
  const { composition, size } = shapeOf(datasheet, unit)
  return composition
    ? wargearCost(composition, unitLoadout(composition, size, unit.comp), datasheet.wargear)
    : 0
}

export function unitPointsInRoster(roster: Roster, unit: RosterUnit): number {
  const datasheet = unitData(roster, unit)
  let total =
    basePrice(roster, unit, datasheet) +
    pickPrice(roster, unit, 'Enhancement') +
    pickPrice(roster, unit, 'Upgrade') +
    kitPrice(unit, datasheet)
  for (const item of unit.wargear ?? []) {
    // What the loadout offers is priced there.
    if (!compositionPricedKeys(datasheet?.composition).has(costKey(item.name))) total += item.points
  }
  return total
}

export const rosterPoints: (roster: Roster) => number = memoByRecord((roster: Roster) =>
  roster.units.reduce((sum, unit) => sum + unitPointsInRoster(roster, unit), 0),
)

/** The Detachment Points that go with a points limit. */
export const defaultDp = (pointsLimit: number): number => sizeAt(ELEVENTH, pointsLimit).dp

// ---- How a datasheet comes into a list ----

/** Where a unit is added: the faction is the ally's own for an allied unit. */
export interface AddedAt {
  edition: EditionId
  factionId: string
}

export const addedAt = (roster: Roster, alliedFactionId?: string): AddedAt => ({
  edition: rosterEdition(roster),
  factionId: alliedFactionId ?? roster.factionId,
})

export interface AsItComes {
  index: number
  points: number
  size: number
  comp?: UnitComp
  wargear: number
  total: number
  /** What became of the player's own default for the datasheet, where there is one. */
  saved?: 'used' | 'stale'
}

/** The cheapest tier. */
export function defaultTier(datasheet: Sheet | null, allied = false): { index: number; points: number } {
  const tiers = pricingFor(datasheet, allied) ?? []
  let index = 0
  tiers.forEach((tier, at) => {
    if (tier.points < tiers[index]!.points) index = at
  })
  return { index, points: (tiers[index] ?? datasheet)?.points ?? 0 }
}

interface Fitted extends Pick<AsItComes, 'index' | 'points' | 'size' | 'comp'> {
  composition: Composition | null
}

function priced(datasheet: Datasheet, { composition, comp, ...unit }: Fitted): AsItComes {
  const wargear = wargearCost(composition, comp, datasheet.wargear)
  return { ...unit, ...(comp && { comp }), wargear, total: unit.points + wargear }
}

function fromSaved(datasheet: Datasheet, allied: boolean, saved: DefaultLoadout): AsItComes | undefined {
  const { tierIndex } = saved
  const shape = rosterShape(datasheet, tierIndex, allied)
  const tiers = pricingFor(datasheet, allied)
  const listed = tierIndex === 0 ? { models: shape.size, points: datasheet.points ?? 0 } : undefined
  const tier = tiers?.length ? tiers[tierIndex] : listed
  if (!tier) return undefined
  const size = tier.models ?? shape.size
  const { composition } = shape
  const unit = { index: tierIndex, points: tier.points, size, composition }
  if (!composition) return priced(datasheet, unit)
  if (saved.comp && unresolvedPicks(composition, saved.comp).length) return undefined
  return priced(datasheet, { ...unit, comp: unitLoadout(composition, size, saved.comp) })
}

const keyAt = (at: AddedAt, unitId: string, allied: boolean): string => loadoutKey({ ...at, unitId, allied })

/** The size and loadout with which the datasheet joins a list. */
export function asItComes(datasheet: Sheet | null, allied = false, at?: AddedAt): AsItComes {
  if (!datasheet) return { index: 0, points: 0, size: 0, wargear: 0, total: 0 }
  const saved = at && savedLoadout(keyAt(at, datasheet.id, allied))
  const fitted = saved && fromSaved(datasheet, allied, saved)
  if (fitted) return { ...fitted, saved: 'used' }
  const { index, points } = defaultTier(datasheet, allied)
  const { composition, size } = rosterShape(datasheet, index, allied)
  const comp = composition ? defaultComp(composition, size) : undefined
  const record = priced(datasheet, { index, points, size, composition, comp })
  return saved ? { ...record, saved: 'stale' } : record
}

/** The fields of a new list entry. */
export function unitAsAdded(
  datasheet: Datasheet,
  alliedFactionId: string | undefined,
  at: AddedAt,
): Omit<RosterUnit, 'uid'> {
  const { index, points, comp, wargear } = asItComes(datasheet, Boolean(alliedFactionId), at)
  return {
    unitId: datasheet.id,
    ...(alliedFactionId && { alliedFactionId }),
    name: datasheet.name,
    tierIndex: index,
    points,
    ...(comp && { comp, wargearPoints: wargear }),
  }
}

export type DefaultLoadoutState = 'none' | 'stale' | 'other' | 'same'

/** How the unit compares with the player's own default for its datasheet. */
export function defaultLoadoutFor(
  roster: Roster,
  unit: RosterUnit,
): { key: string; state: DefaultLoadoutState } {
  const allied = isAlly(unit)
  const at = addedAt(roster, unit.alliedFactionId)
  const datasheet = unitData(roster, unit)
  // New copies come under the datasheet's own id, also where this unit still bears an earlier one.
  const key = keyAt(at, datasheet?.id ?? unit.unitId, allied)
  if (!savedLoadout(key)) return { key, state: 'none' }
  const usual = asItComes(datasheet, allied, at)
  if (usual.saved !== 'used') return { key, state: 'stale' }
  const { composition, size } = rosterShape(datasheet, unit.tierIndex, allied)
  const comp = composition ? unitLoadout(composition, size, unit.comp) : null
  const same =
    usual.index === unit.tierIndex && JSON.stringify(usual.comp ?? null) === JSON.stringify(comp ?? null)
  return { key, state: same ? 'same' : 'other' }
}
