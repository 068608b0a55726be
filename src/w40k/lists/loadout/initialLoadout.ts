import type { Composition, Datasheet, EditionId } from '@/w40k/data/records'
import { pricingFor, rosterEdition } from '@/w40k/data/registry'
import type { Roster, RosterUnit, UnitComp } from '../records'
import { unitData } from '../unitData'
import { defaultComp, unitLoadout } from './defaults'
import { wargearCost } from './kitCost'
import { unresolvedPicks } from './migrate'
import { isAlly, type MaybeDatasheet } from './points'
import { type DefaultLoadout, loadoutKey, savedLoadout } from './savedLoadouts'
import { currentTierIndex, rosterShape } from './unitSizes'

/** The edition and faction from which a unit is added; for an allied unit, the ally's own faction. */
export interface EditionAndFaction {
  edition: EditionId
  factionId: string
}

export const editionAndFactionOf = (roster: Roster, alliedFactionId?: string): EditionAndFaction => ({
  edition: rosterEdition(roster),
  factionId: alliedFactionId ?? roster.factionId,
})

export interface InitialLoadout {
  index: number
  points: number
  size: number
  comp?: UnitComp
  wargear: number
  total: number
  /** Whether the player's own default was used or no longer fits; absent if there is none. */
  saved?: 'used' | 'stale'
}

/** The datasheet's cheapest pricing tier. */
export function defaultTier(
  datasheet: MaybeDatasheet | null,
  allied = false,
): { index: number; points: number } {
  const tiers = pricingFor(datasheet, allied) ?? []
  let index = 0
  tiers.forEach((tier, at) => {
    if (tier.points < tiers[index]!.points) index = at
  })
  return { index, points: (tiers[index] ?? datasheet)?.points ?? 0 }
}

interface Fitted extends Pick<InitialLoadout, 'index' | 'points' | 'size' | 'comp'> {
  composition: Composition | null
}

function priced(datasheet: Datasheet, { index, points, size, composition, comp }: Fitted): InitialLoadout {
  const wargear = wargearCost(composition, comp, datasheet.wargear)
  return { index, points, size, ...(comp && { comp }), wargear, total: points + wargear }
}

function fromSaved(datasheet: Datasheet, allied: boolean, saved: DefaultLoadout): InitialLoadout | undefined {
  const { tierIndex } = saved
  const shape = rosterShape(datasheet, tierIndex, allied)
  const tiers = pricingFor(datasheet, allied)
  const listed = tierIndex === 0 ? { models: shape.size, points: datasheet.points ?? 0 } : undefined
  const tier = tiers?.length ? tiers[tierIndex] : listed
  if (!tier) return undefined
  const now = currentTierIndex(datasheet, saved.comp, tiers, tierIndex)
  if (now !== tierIndex) return fromSaved(datasheet, allied, { ...saved, tierIndex: now })
  const size = tier.models ?? shape.size
  const { composition } = shape
  const unit = { index: tierIndex, points: tier.points, size, composition }
  if (!composition) return priced(datasheet, unit)
  if (saved.comp && unresolvedPicks(composition, saved.comp).length) return undefined
  return priced(datasheet, { ...unit, comp: unitLoadout(composition, size, saved.comp) })
}

/** The key of the player's own default, which may have been saved under an earlier id of the datasheet. */
function keyAt(
  { edition, factionId }: EditionAndFaction,
  { id, legacyIds = [] }: SheetIds,
  allied: boolean,
): string {
  const keys = [id, ...legacyIds].map((unitId) => loadoutKey({ edition, factionId, unitId, allied }))
  return keys.find(savedLoadout) ?? keys[0]!
}

type SheetIds = Pick<Datasheet, 'id' | 'legacyIds'>

/** The size and loadout with which the datasheet joins a list. */
export function asItComes(
  datasheet: MaybeDatasheet | null,
  allied = false,
  at?: EditionAndFaction,
): InitialLoadout {
  if (!datasheet) return { index: 0, points: 0, size: 0, wargear: 0, total: 0 }
  const saved = at && savedLoadout(keyAt(at, datasheet, allied))
  const fitted = saved && fromSaved(datasheet, allied, saved)
  if (fitted) return { ...fitted, saved: 'used' }
  const { index, points } = defaultTier(datasheet, allied)
  const { composition, size } = rosterShape(datasheet, index, allied)
  const comp = composition ? defaultComp(composition, size) : undefined
  const record = priced(datasheet, { index, points, size, composition, comp })
  return saved ? { ...record, saved: 'stale' } : record
}

/** The fields of a unit that is added to a list. */
export function unitAsAdded(
  datasheet: Datasheet,
  alliedFactionId: string | undefined,
  at: EditionAndFaction,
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

/**
 * Tells whether the player has saved a default loadout for the unit's datasheet, whether it still fits, and whether the
 * unit has it.
 */
export function defaultLoadoutFor(
  roster: Roster,
  unit: RosterUnit,
): { key: string; state: DefaultLoadoutState } {
  const allied = isAlly(unit)
  const at = editionAndFactionOf(roster, unit.alliedFactionId)
  const datasheet = unitData(roster, unit)
  // Use the datasheet's current id, as new copies of the unit do. The id in `unit` may be an earlier one.
  const key = keyAt(at, datasheet ?? { id: unit.unitId }, allied)
  if (!savedLoadout(key)) return { key, state: 'none' }
  const usual = asItComes(datasheet, allied, at)
  if (usual.saved !== 'used') return { key, state: 'stale' }
  const { composition, size } = rosterShape(datasheet, unit.tierIndex, allied)
  const comp = composition ? unitLoadout(composition, size, unit.comp) : null
  const same =
    usual.index === unit.tierIndex && JSON.stringify(usual.comp ?? null) === JSON.stringify(comp ?? null)
  return { key, state: same ? 'same' : 'other' }
}
