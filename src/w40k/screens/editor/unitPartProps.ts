import type { Roster, RosterUnit } from '@/w40k/lists/records'

/** Props of every part of the editor's unit panel. */
export interface UnitPartProps {
  roster: Roster
  unit: RosterUnit
}
