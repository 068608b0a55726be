import { remember } from '@/basics/remember'
import { dataVersion } from '@/w40k/data/registry'
import { memoByRecord } from './memo'
import type { Roster, RosterUnit } from './records'

type Derive<T> = (roster: Roster, unit: RosterUnit) => T

/** What is derived from a unit in its list, once for each version of the list; the unit need not be in it. */
export function memoByUnit<T>(derive: Derive<T>): Derive<T> {
  const ofList = memoByRecord((roster: Roster) => remember((unit: RosterUnit) => derive(roster, unit)))
  return (roster, unit) => ofList(roster)(unit)
}

/** What follows from the unit itself and stays when others change; of the list it reads faction and edition only. */
export function memoOfUnit<T>(derive: Derive<T>): Derive<T> {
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
