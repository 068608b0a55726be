import { groupBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import { nameMatches, normalizeSearch, searchable } from '@/basics/searching'
import { hh3BrowseRole } from '../data/pack'
import type { HH3Faction, HH3Unit } from '../data/records'

/** The order of the roles in a printed army list. The datasheets of a force have another order. */
const ROLES: readonly string[] = [
  'High Command',
  'Command',
  'Troops',
  'Elites',
  'Support',
  'Recon',
  'Fast Attack',
  'Heavy Assault',
  'Armour',
  'War-engine',
  'Transport',
  'Heavy Transport',
  'Lord of War',
  'Warlord',
]

const rankOf = (role: string) => {
  const rank = ROLES.indexOf(role)
  return rank < 0 ? ROLES.length : rank
}

export interface ArmyGroup {
  role: string
  units: readonly HH3Unit[]
}

const allGroups = memoize(({ units }: HH3Faction): readonly ArmyGroup[] =>
  [...groupBy(units, hh3BrowseRole)]
    .sort(([a], [b]) => rankOf(a) - rankOf(b) || a.localeCompare(b))
    .map(([role, group]) => ({ role, units: group.sort((a, b) => a.name.localeCompare(b.name)) })),
)

const nameOf = memoize((unit: HH3Unit) => searchable(unit.name))

/** The datasheets of an army list by role, each group by name. With a query, only those whose name contains it. */
export function armyGroups(faction: HH3Faction, query: string): readonly ArmyGroup[] {
  const sought = normalizeSearch(query)
  if (!sought) return allGroups(faction)
  return allGroups(faction)
    .map(({ role, units }) => ({ role, units: units.filter((unit) => nameMatches(nameOf(unit), sought)) }))
    .filter(({ units }) => units.length > 0)
}
