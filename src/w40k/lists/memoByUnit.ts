import { memoize } from '@/basics/memoize'
import { dataVersion } from '@/w40k/data/registry'
import { memoByRecord } from './memo'
import type { Roster, RosterUnit } from './records'

type Derive<T> = (roster: Roster, unit: RosterUnit) => T

/** Caches a value for each pair of a list and a unit. The unit need not be in the list. */
export function memoByUnit<T>(derive: Derive<T>): Derive<T> {
  const ofList = memoByRecord((roster: Roster) => memoize((unit: RosterUnit) => derive(roster, unit)))
  return (roster, unit) => ofList(roster)(unit)
}

/** Caches a value for each unit. From the list, `derive` may use only the faction and edition. */
export function memoByUnitAlone<T>(derive: Derive<T>): Derive<T> {
  const known = new WeakMap<RosterUnit, { version: number; value: T }>()
  return (roster, unit) => {
    const version = dataVersion()
    let entry = known.get(unit)
    if (entry?.version !== version) {
      entry = { version, value: derive(roster, unit) }
      known.set(unit, entry)
    }
    return entry.value
  }
}
