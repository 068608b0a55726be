import { rememberPair } from '@/basics/remember'
import type { HH3Unit } from '../data/records'
import { pickedOptions } from '../lists/optionGroups'
import type { HH3FillConfig } from '../lists/records'
import { modelsOf } from './unitModels'

const NO_CONFIG: HH3FillConfig = {}

const named = rememberPair((unit: HH3Unit, config: HH3FillConfig): ReadonlySet<string> => {
  const rules = [...unit.rules, ...(unit.subUnits ?? []).flatMap((sub) => sub.rules ?? [])]
  const ruleNames = rules.map(({ name }) => name.split('(')[0]!.trim())
  return new Set([
    unit.name,
    ...modelsOf(unit).flatMap(({ fixedWeapons = [] }) => fixedWeapons.map(({ name }) => name)),
    ...ruleNames,
    ...ruleNames.map((name) => name.replace(/\s+Discipline$/i, '')),
    ...pickedOptions(unit, config).map(({ option }) => option.name),
  ])
})

/** Names by which a unit has powers, gambits and reactions: its own, those of its rules, its weapons and its picks. */
export const giftsOf = (unit: HH3Unit, config: HH3FillConfig | undefined): ReadonlySet<string> =>
  named(unit, config ?? NO_CONFIG)
