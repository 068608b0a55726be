import { groupBy } from '@/basics/grouping'
import { sectionRank } from '@/w40k/lists/listItems'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { clusterByAttachment } from '@/w40k/lists/rules/attachment/attachment'
import { rosterRole } from '@/w40k/lists/rules/roles'

export interface RoleCluster {
  role: string
  /** In each group, the attached units come first, and the unit that they are attached to comes last. */
  groups: RosterUnit[][]
  /** Number of units in all groups. */
  units: number
}

/** The units by role, otherwise in the order of the list. Attached units are under the role of their bodyguard. */
export const roleClusters = (roster: Roster): RoleCluster[] =>
  [...groupBy(clusterByAttachment(roster, roster.units), (group) => rosterRole(roster, group.at(-1)!))]
    .sort(([a], [b]) => sectionRank(a) - sectionRank(b))
    .map(([role, groups]) => ({ role, groups, units: groups.flat().length }))
