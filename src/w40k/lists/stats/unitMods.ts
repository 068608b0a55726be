/*
 * Collects the stat changes that apply to a datasheet, in as much detail as the input allows.
 * Without a roster there are none; with a roster but no unit, only the army's context counts; with
 * a unit, its own choices and loadout are passed on as well. The filtering itself is left to
 * `activeMods`.
 */
import type { Datasheet, StatMod } from '@/w40k/data/records'
import { equippedWargearNames } from '@/w40k/lists/loadout/kitRules'
import { compositionAndSizeOf } from '@/w40k/lists/loadout/unitSizes'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { chosenKeyword } from '@/w40k/lists/rules/chosenKeyword'
import { activeMods, type FamilyContext } from './statMods'

/** A unit whose characteristics are needed: in a list, or just its datasheet. */
export interface UnitStatsInput {
  data: Datasheet
  roster?: Roster
  rosterUnit?: RosterUnit
  family?: FamilyContext
}

/** The changes in force for a unit, gathered from its entry in the list. */
export function unitMods(
  { data, roster, rosterUnit: unit, family }: UnitStatsInput,
  more: { listTime?: boolean; alliedFactionId?: string; withoutUpgrade?: boolean } = {},
): StatMod[] {
  if (!roster) return []
  // The allied faction comes from the caller here. For a listed unit, its own `alliedFactionId` is
  // used and the one in `more` is ignored.
  if (!unit) return activeMods(roster, data, { family, alliedFactionId: more.alliedFactionId })
  const { composition, size } = compositionAndSizeOf(data, unit)
  return activeMods(roster, data, {
    alliedFactionId: unit.alliedFactionId,
    enhancementName: unit.enhancementName,
    enhancementDetachment: unit.enhancementDetachment,
    upgradeName: more.withoutUpgrade ? undefined : unit.upgradeName,
    keywordChoice: chosenKeyword(roster, unit),
    wargearOptions: composition ? equippedWargearNames(composition, unit.comp, size) : undefined,
    loadout: composition ? { comp: unit.comp, size, composition } : undefined,
    family,
    crusade: unit.crusade,
    listTime: more.listTime,
  })
}
