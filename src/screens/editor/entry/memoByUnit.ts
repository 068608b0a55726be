import { memoByRecord } from '@/rosters/memo'
import type { Roster, RosterUnit } from '@/rosters/records'

/** What is derived from a unit in its list, once for each version of the list; the unit need not be in it. */
export function memoByUnit<T>(
  derive: (roster: Roster, unit: RosterUnit) => T,
): (roster: Roster, unit: RosterUnit) => T {
  const ofList = memoByRecord((_roster: Roster) => new WeakMap<RosterUnit, { value: T }>())
  return (roster, unit) => {
    const known = ofList(roster)
    let entry = known.get(unit)
    if (!entry) {
      entry = { value: derive(roster, unit) }
      known.set(unit, entry)
    }
    return entry.value
  }
}
