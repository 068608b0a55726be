import { remember, rememberPair } from '@/basics/remember'
import type { HH3Unit } from '../data/records'
import { pickedOptions } from '../lists/optionGroups'
import { SHARED_LIST } from '../lists/pack'
import type { HH3Fill, HH3FillConfig } from '../lists/records'
import { isVehicleUnit, modelsOf } from './unitModels'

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

/** Whether a unit fights as Thousand Sons, who are all psykers. */
export const isArcane = ({ factionId }: HH3Fill, legion: string | undefined): boolean =>
  legion === 'thousand-sons' && [legion, SHARED_LIST].includes(factionId)

const asPsyker = remember((gifts: ReadonlySet<string>): ReadonlySet<string> => new Set([...gifts, 'Psyker']))

/** The same, with what its legion gives to a unit. */
export function giftsIn(unit: HH3Unit, fill: HH3Fill, legion: string | undefined): ReadonlySet<string> {
  const gifts = giftsOf(unit, fill.config)
  return isArcane(fill, legion) && !isVehicleUnit(unit) ? asPsyker(gifts) : gifts
}
