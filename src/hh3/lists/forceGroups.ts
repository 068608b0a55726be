import { groupBy } from '@/basics/grouping'
import { sortRosters } from '@/lists/listSort'
import type { RosterSort } from '@/prefs/rosterSort'
import type { HH3Data } from '../data/records'
import { factionById, LEGIONS_SHARED_LIST } from './pack'
import type { HH3Roster } from './records'
import { rosterTotals } from './rosterTotals'
import { facLabel } from './rulesInEffect'

export interface ForceGroup {
  /** Id of the army list. */
  id: string
  label: string
  forces: HH3Roster[]
}

/** The army list of a force: the shared one if it has none of its own. */
export const armyListOf = ({ legion }: Pick<HH3Roster, 'legion'>): string => legion ?? LEGIONS_SHARED_LIST

/**
 * The sort order chosen for all lists in the app. "disposition" only exists in another game, so forces are sorted
 * newest first instead.
 */
export const sortOrderForForces = (sort: RosterSort): RosterSort => (sort === 'disposition' ? 'newest' : sort)

/** Groups the forces by army list. The active force's list comes first, the others are sorted by name. */
export function groupForces(
  data: HH3Data | undefined,
  forces: readonly HH3Roster[],
  active: HH3Roster | undefined,
  sort: RosterSort,
): ForceGroup[] {
  const points = data && ((force: HH3Roster) => rosterTotals(data, force).points)
  const first = active && armyListOf(active)
  return [...groupBy(sortRosters(forces, sortOrderForForces(sort), points), armyListOf)]
    .map(([id, members]) => ({
      id,
      label: (data && factionById(data, id)?.name) ?? facLabel(id),
      forces: members,
    }))
    .sort((a, b) => Number(b.id === first) - Number(a.id === first) || a.label.localeCompare(b.label))
}
