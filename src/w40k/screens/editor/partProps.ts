import type { Roster, RosterUnit } from '@/w40k/lists/records'

/** What each part of an open unit is drawn from. */
export interface PartProps {
  roster: Roster
  unit: RosterUnit
}
