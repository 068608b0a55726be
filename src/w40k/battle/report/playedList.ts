import type { CompModel, Composition } from '@/w40k/data/records'
import { getUnit, rosterEdition } from '@/w40k/data/registry'
import { type ArchivedList, type ArchivedUnit, archiveRoster } from '@/w40k/lists/archive'
import { clampComp } from '@/w40k/lists/loadout/clamp'
import { defaultComp } from '@/w40k/lists/loadout/defaults'
import { isPickOne } from '@/w40k/lists/loadout/groups'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import { rosterShape } from '@/w40k/lists/loadout/unitSizes'
import type { PickMap, Roster, UnitComp } from '@/w40k/lists/records'
import { type CompactList, compactToRoster, decodeRosterShare } from '@/w40k/lists/shareCode'
import { unitsLeftOut } from '@/w40k/sharing/import/codedArmy'
import type { BattleRecord } from '../records'

// Restores the player's list from the copy that a battle keeps of it.

export interface PlayedList {
  /** The restored list, not yet stored. */
  roster: Roster
  /** Names of units that no longer exist, or whose wargear can't be restored. */
  lost: string[]
  /** The record had a complete copy of the list. Otherwise, the wargear is guessed from the names of the weapons. */
  whole?: true
}

export function playedList({ myListCode, myList, gameType, patrols }: BattleRecord): PlayedList | undefined {
  const whole = myListCode ? decodeRosterShare(myListCode) : null
  if (whole) {
    const roster = compactToRoster(whole)
    return { roster, lost: unitsLeftOut(whole, roster), whole: true }
  }
  if (!myList) return undefined
  const code: CompactList = {
    f: myList.faction,
    e: myList.edition,
    l: myList.pointsLimit,
    d: myList.detachments,
    di: myList.disposition,
    br: myList.battleReady ? 1 : 0,
    g: gameType === 'combat-patrol' ? 'cp' : gameType,
    p: patrols?.me,
    u: myList.units.map((unit) => ({
      i: unit.unitId ?? '',
      t: unit.tierIndex ?? 0,
      af: unit.alliedFactionId,
      en: unit.enhancementName,
      ug: unit.upgradeName,
      wl: unit.warlord && 1,
      c: loadoutOf(unit, myList),
    })),
  }
  const roster = compactToRoster(code)
  return { roster, lost: gameType === 'combat-patrol' ? [] : lostIn(myList, roster) }
}

/** Units that are missing from the restored list, or have other weapons there. Each name once. */
function lostIn({ units }: ArchivedList, roster: Roster): string[] {
  const told = ({ unitId, name, wargear }: ArchivedUnit) => [unitId ?? name, ...(wargear ?? [])].join('|')
  const found = new Set(archiveRoster(roster, 0).units.map(told))
  return [...new Set(units.flatMap((unit) => (found.has(told(unit)) ? [] : unit.name)))]
}

// ---- Weapons by their names ----

function loadoutOf(unit: ArchivedUnit, list: ArchivedList): UnitComp | undefined {
  const { unitId = '', alliedFactionId, tierIndex, wargear } = unit
  const datasheet = getUnit(rosterEdition(list), alliedFactionId ?? list.faction, unitId)
  const { composition, size } = rosterShape(datasheet, tierIndex, Boolean(alliedFactionId))
  return composition && wargear ? loadoutFromNames(composition, size, new Set(wargear)) : undefined
}

const keysOf = ({ weaponGroups }: CompModel) => weaponGroups.flatMap(({ options }) => options.map(optKey))

/** Guesses a loadout from the names of its options. How many models had each option isn't stored. */
export function loadoutFromNames(
  composition: Composition,
  size: number,
  names: ReadonlySet<string>,
): UnitComp {
  const counts = { ...defaultComp(composition, size).counts }
  const isFielded = ({ name }: CompModel) => (counts[name] ?? 0) > 0
  for (const model of composition.models) {
    const known = new Set(composition.models.filter(isFielded).flatMap(keysOf))
    if (!isFielded(model) && keysOf(model).some((key) => names.has(key) && !known.has(key)))
      counts[model.name] = 1
  }
  const weapons = Object.fromEntries(
    composition.models
      .filter(isFielded)
      .map((model) => [model.name, picksNamed(model, counts[model.name]!, names)]),
  )
  return clampComp(composition, size, { counts, weapons })
}

function picksNamed({ weaponGroups }: CompModel, models: number, names: ReadonlySet<string>): PickMap {
  const picks: PickMap = {}
  for (const group of weaponGroups) {
    const named = group.options.map(optKey).filter((key) => names.has(key))
    if (!isPickOne(group)) {
      for (const key of named) picks[key] = models
      continue
    }
    const [usual, ...others] = named.length ? named : group.options.slice(0, 1).map(optKey)
    if (usual === undefined) continue
    const special = others.slice(0, models === 1 ? 1 : models - 1)
    for (const key of special) picks[key] = 1
    if (models > special.length) picks[usual] = models - special.length
  }
  return picks
}
