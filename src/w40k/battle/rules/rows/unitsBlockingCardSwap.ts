/*
 * Finds the living enemy units whose wounds and starting strength forbid swapping a card, by
 * looking up each unit's datasheet by name in its faction.
 */
import { wordsWithoutPunctuation } from '@/basics/names'
import type { Datasheet } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import type { CardSwap } from '@/w40k/data/secondaryCards'
import { isMarkedDead, type UnitMark } from '@/w40k/lists/unitMarks'
import type { BattleArmy, BattleForce, ForceUnit } from '../../force'
import { datasheetsByName } from './cpSources'

function sheetOf({ edition, factionId }: BattleArmy, unit: ForceUnit): Datasheet | undefined {
  // An allied unit is looked up in its own faction, not the army's.
  const faction = getFactionData(edition, unit.alliedFactionId ?? factionId)
  return faction && datasheetsByName(faction).get(wordsWithoutPunctuation(unit.name))
}

/**
 * Takes the highest W of the statlines without a `ref`; unreadable values, or no statlines, give
 * 0.
 */
const toughest = ({ statlines }: Datasheet): number =>
  Math.max(0, ...statlines.filter(({ ref }) => !ref).map(({ W }) => Number.parseInt(W, 10) || 0))

/** Includes the characters that are attached to the unit. */
const startingStrength = (unit: ForceUnit, { units }: BattleArmy): number =>
  [unit, ...units.filter(({ leads }) => leads === unit.uid)].reduce((sum, { models = 1 }) => sum + models, 0)

/** The living enemy units that prevent the swap of a new card; undefined if the army lists don't tell. */
export function unitsBlockingCardSwap(
  { unlessEnemy }: CardSwap,
  enemy: BattleForce | undefined,
  marks: readonly UnitMark[] | undefined,
): string[] | undefined {
  if (!unlessEnemy || !enemy || enemy.armies.some(({ unitsUnknown }) => unitsUnknown)) return undefined
  // A missing threshold becomes 0, which every unit with a datasheet meets.
  const { wounds = 0, strength = 0 }: { wounds?: number; strength?: number } = unlessEnemy
  const living = enemy.armies.flatMap((army) =>
    army.units
      .filter((unit) => !isMarkedDead(marks, unit))
      .map((unit) => ({ unit, army, sheet: sheetOf(army, unit) })),
  )
  // Both thresholds must be met. Strength counts attached characters even if they are marked dead:
  // ten models and one leader make 11.
  const bars = living.filter(
    ({ unit, army, sheet }) => sheet && toughest(sheet) >= wounds && startingStrength(unit, army) >= strength,
  )
  // An empty list means that nothing blocks the swap, so it needs every living unit's datasheet.
  // One known blocker is enough to answer despite gaps.
  return bars.length || living.every(({ sheet }) => sheet) ? bars.map(({ unit }) => unit.name) : undefined
}
