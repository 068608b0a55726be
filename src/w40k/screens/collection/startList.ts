import type { FieldableLine } from '@/collection/FieldableBlock'
import { tierMakeupParts } from '@/collection/makeup'
import type { ShelfGroup } from '@/collection/queries'
import type { Collection } from '@/collection/records'
import { modelCountText } from '@/collection/ShelfCount'
import type { FieldableSummary } from '@/collection/ShelfList'
import { tr, trn } from '@/i18n/tr'
import type { EditionId, Faction } from '@/w40k/data/records'
import { getFactionData, pricingFor } from '@/w40k/data/registry'
import { KOTC, KOTC_TYPE } from '@/w40k/lists/formats/kotc'
import { defaultComp } from '@/w40k/lists/loadout/defaults'
import { wargearCost } from '@/w40k/lists/loadout/kitCost'
import { rosterShape, tierMakeupLabel } from '@/w40k/lists/loadout/unitSizes'
import type { ListOperations } from '@/w40k/lists/operations'
import type { Roster } from '@/w40k/lists/records'
import { datasheetMax } from '@/w40k/lists/rules/copyLimits'
import type { UnitFields } from '@/w40k/lists/transactions'
import { type FieldableSet, type FieldableUnit, fieldableFor } from './fieldable'

/** The player's choices for a list made from a shelf. */
export interface StartListChoices {
  size: number
  /** Whether to make a King of the Colosseum list. Ignored if the edition doesn't have this format. */
  kotc: boolean
  paintedOnly: boolean
}

export const START_LIST_SIZES = [500, 1000, 1500, 2000, 3000]
export const DEFAULT_START_LIST_CHOICES: StartListChoices = { size: 2000, kotc: false, paintedOnly: false }

export const hasKingOfTheColosseum = (edition: EditionId): boolean => edition === KOTC.edition

interface Game {
  gameType?: Roster['gameType']
  pointsLimit: number
}

export const formatAndPointsLimitOf = (edition: EditionId, { size, kotc }: StartListChoices): Game =>
  kotc && hasKingOfTheColosseum(edition)
    ? { gameType: KOTC_TYPE, pointsLimit: KOTC.points }
    : { pointsLimit: size }

/** The units that a shelf can field; undefined if the edition doesn't have its faction. */
export function fieldableFromShelf(
  collection: Collection,
  { factionId, shelf }: Pick<ShelfGroup, 'factionId' | 'shelf'>,
  edition: EditionId,
  choices: StartListChoices,
  /** Whether the faction has several shelves, so that only the models on this one count. */
  isOneOfMany: boolean,
): FieldableSet | undefined {
  const faction = getFactionData(edition, factionId)
  if (!faction) return undefined
  const game = { ...formatAndPointsLimitOf(edition, choices), factionId, edition, detachmentNames: [] }
  const entries = collection.entries.filter((entry) => entry.factionId === shelf)
  return fieldableFor(faction, isOneOfMany ? { ...collection, entries } : collection, {
    most: (datasheet) => datasheetMax(datasheet, game),
    paintedOnly: choices.paintedOnly,
  })
}

const fieldableLine = ({ unit, tierIndex, copies, points }: FieldableUnit): FieldableLine => {
  const tier = pricingFor(unit)[tierIndex]
  const isMixed = tierMakeupParts(unit, tier).length > 0
  return {
    key: `${unit.id} ${tierIndex}`,
    name: unit.name,
    size: isMixed ? tierMakeupLabel(unit, tier) : modelCountText(tier?.models ?? 1),
    copies,
    points,
  }
}

export const fieldableSummary = ({ units, points, datasheets }: FieldableSet): FieldableSummary => ({
  lines: units.map(fieldableLine),
  points,
  count: `${datasheets} ${trn(datasheets, 'datasheet', 'datasheets')}`,
})

/** The fields of a new unit in this size, with its default wargear. */
function unitFields({ unit, tierIndex }: FieldableUnit): UnitFields {
  const { composition, size, tier } = rosterShape(unit, tierIndex)
  const comp = composition ? defaultComp(composition, size) : undefined
  return {
    unitId: unit.id,
    name: unit.name,
    tierIndex,
    points: tier?.points ?? 0,
    ...(comp && { comp, wargearPoints: wargearCost(composition, comp, unit.wargear) }),
  }
}

interface NewListOf {
  faction: Faction
  /** Name of the shelf, as shown. */
  name: string
  set: FieldableSet
  choices: StartListChoices
}

/** Makes a list of everything that a shelf can field, and returns its id. The shelf isn't changed. */
export function createListFromShelf(
  { createRoster, addUnit }: Pick<ListOperations, 'createRoster' | 'addUnit'>,
  { faction, name, set, choices }: NewListOf,
): string {
  const { edition } = faction
  const id = createRoster({
    name: tr('{name} Shelf', { name }),
    edition,
    factionId: faction.id,
    factionName: faction.name,
    ...formatAndPointsLimitOf(edition, choices),
  })
  for (const line of set.units) {
    for (let copy = 0; copy < line.copies; copy++) addUnit(id, unitFields(line))
  }
  return id
}
