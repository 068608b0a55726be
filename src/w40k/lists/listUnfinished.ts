import type { Roster } from './records'
import { rosterBlockers } from './rules/validate'

/** A list without units or with errors; the Lists tab may hide such lists. */
export const listUnfinished = (roster: Roster): boolean =>
  roster.units.length === 0 || rosterBlockers(roster).length > 0
