import { modelsInForce } from '../datasheets/profiles'
import { pickedOptions, pickedUpgrades, untouchedDefaults } from '../lists/optionGroups'
import { effectiveRules } from '../lists/rulesInEffect'
import { isThousandSons } from '../lists/statMods'
import type { UnitInSlot } from '../lists/unitInSlot'
import { modelTypeLine } from '../lists/unitTraits'
import { isVehicleUnit, modelsOf } from './unitModels'

/**
 * Names of everything that can grant a unit powers, gambits and reactions: the unit itself, its rules, types, wargear
 * and picked options, and what its legion adds.
 */
export function abilitySourcesOf(seat: UnitInSlot, legion: string | undefined): ReadonlySet<string> {
  const { unit } = seat
  const { config } = seat.fill
  const rules = [...effectiveRules(seat), ...(unit.subUnits ?? []).flatMap((sub) => sub.rules ?? [])]
  const ruleNames = rules.map(({ name }) => name.split('(')[0]!.trim())
  const types = modelsInForce(seat).map(modelTypeLine)
  const carried = [...pickedOptions(unit, config), ...untouchedDefaults(unit, config)]
  const upgrades = [...(unit.upgrades ?? []).filter(({ fixed }) => fixed), ...pickedUpgrades(unit, config)]
  return new Set([
    unit.name,
    ...modelsOf(unit).flatMap(({ fixedWeapons = [] }) => fixedWeapons.map(({ name }) => name)),
    ...ruleNames,
    ...ruleNames.map((name) => name.replace(/\s+Discipline$/i, '')),
    ...types.flatMap(({ type, subTypes }) => [type, ...subTypes]),
    ...carried.map(({ option }) => option.name),
    ...upgrades.map(({ name }) => name),
    ...(isThousandSons(legion) && !isVehicleUnit(unit) ? ['Psyker'] : []),
  ])
}
