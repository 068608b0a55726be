/*
 * Adds to an edited unit a lookup of facts per model and a callback that takes a complete new
 * composition.
 */
import type { CompModel } from '@/w40k/data/records'
import type { EditedUnit } from '@/w40k/lists/loadout/edit'
import type { UnitComp } from '@/w40k/lists/records'
import type { LoadoutLookups } from './OptionRow'

/** A unit whose loadout is being edited. */
export interface LoadoutEditing extends EditedUnit {
  factsOf: (model: CompModel) => LoadoutLookups
  commit: (comp: UnitComp) => void
}
