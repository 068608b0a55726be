import type { HH3Data, HH3Unit } from '../data/records'
import type { HH3Detachment, HH3Fill, HH3Roster } from './records'

/** A unit together with the slot, the detachment and the force that it is in. */
export interface UnitInSlot {
  data: HH3Data
  force: HH3Roster
  detachment: HH3Detachment
  fill: HH3Fill
  unit: HH3Unit
}
