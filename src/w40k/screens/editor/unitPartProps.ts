import type { Roster, RosterUnit } from '@/w40k/lists/records'

/** Props of every part of an open unit. */
export interface UnitPartProps {
  roster: Roster
  unit: RosterUnit
}
