import type { Datasheet } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { spawnedReferences } from '@/w40k/datasheets/derived/spawned'
import type { SpawnedUnitRef } from '@/w40k/datasheets/spawnedUnits'
import {
  groupRosterByRole,
  type RosterItem,
  rosterItems,
  type Section,
  sinkDestroyed,
} from '@/w40k/lists/listItems'
import { carriedWeaponCounts, weaponIsCarried } from '@/w40k/lists/loadout/carriedWeapons'
import { compositionAndSizeOf } from '@/w40k/lists/loadout/unitSizes'
import { memoByUnit } from '@/w40k/lists/memoByUnit'
import type { Roster } from '@/w40k/lists/records'
import { asDonor } from '@/w40k/lists/stats/attachedUnitBonuses'
import { unitData } from '@/w40k/lists/unitData'
import { shownOrder } from '@/w40k/lists/unitOrder'
import { searchHints } from '@/w40k/lists/unitSearch'

/** A unit of the list whose datasheet is known. */
export type SheetItem = RosterItem & Required<Pick<RosterItem, 'data'>>

export interface ArmySheets {
  items: SheetItem[]
  /** The units that the list can create during a battle. */
  references: SpawnedUnitRef[]
}

export const armySheets = (roster: Roster): ArmySheets => ({
  items: rosterItems(roster).filter((item): item is SheetItem => item.data !== undefined),
  references: spawnedReferences(roster),
})

export interface FoundSheets {
  sections: Section[]
  references: SpawnedUnitRef[]
  /** Number of the list's own units among the results. */
  count: number
  /** Why the search found each unit, by the unit's key, if its name doesn't show it. */
  hints: ReadonlyMap<string, string>
}

/** The datasheet with only the weapons that the unit carries, since a search for plasma at the table means those. */
const asCarried = memoByUnit((roster, ru): Datasheet | undefined => {
  const unit = unitData(roster, ru)
  const { composition, size } = compositionAndSizeOf(unit, ru)
  if (!unit || !composition) return unit
  const carried = carriedWeaponCounts(composition, ru.comp, size)
  const factionId = ru.alliedFactionId ?? roster.factionId
  return {
    ...asDonor(roster, { ru, unit, factionId }),
    weapons: unit.weapons.filter(({ name, ref }) => ref || weaponIsCarried(carried, name)),
  }
})

/** The datasheets that match a normalised query; an empty one matches all. Units destroyed in the battle come last. */
export function findSheets(
  roster: Roster,
  { items, references }: ArmySheets,
  query: string,
  destroyed: ReadonlySet<string> = new Set(),
): FoundSheets {
  const hints = searchHints(
    [
      ...(query ? items : []).map(({ ru }) => [ru.uid, asCarried(roster, ru)] as const),
      ...references.map(({ key, data }) => [key, data] as const),
    ],
    query,
  )
  const found = (key: string) => !query || hints.has(key)
  const shown = items.filter(({ ru }) => found(ru.uid))
  return {
    sections: sinkDestroyed(groupRosterByRole(roster, shown), ({ ru }) => destroyed.has(ru.uid)),
    references: references.filter(({ key }) => found(key)),
    count: shown.length,
    hints,
  }
}

// ---- Route parameters for opening a datasheet of the army ----

export const unitSheetParams = (roster: Roster, { ru, factionId, data }: SheetItem, inBattle = false) => ({
  id: data.id,
  faction: factionId,
  edition: rosterEdition(roster),
  roster: roster.id,
  uid: ru.uid,
  ...(inBattle && { battle: '1' }),
})

export const referenceSheetParams = (roster: Roster, { unitId, factionId, edition }: SpawnedUnitRef) => ({
  id: unitId,
  faction: factionId,
  edition,
  roster: roster.id,
  spawned: '1',
})

/** Converts the slot where a unit was dropped, counted among the units shown, into its place in the whole list. */
export function placeInListOrder(
  roster: Roster,
  shown: readonly string[],
  moved: string,
  slot: number,
): number {
  const order = shownOrder(roster).filter((key) => key !== moved)
  const others = shown.filter((key) => key !== moved)
  const next = others[slot]
  const last = others[others.length - 1]
  if (next === undefined && last === undefined) return order.length
  const place = next === undefined ? order.indexOf(last!) + 1 : order.indexOf(next)
  return place < 0 ? slot : place
}
