import { memoize } from '@/basics/memoize'
import { nameMatches, normalizeSearch, searchable } from '@/basics/searching'
import type { KTTeam } from './records'

const namesOf = memoize((team: KTTeam) => [team, ...team.operatives].map(({ name }) => searchable(name)))

/** The teams whose name, or that of one of their operatives, matches the search. */
export function teamsMatching(teams: readonly KTTeam[], sought: string): readonly KTTeam[] {
  const query = normalizeSearch(sought)
  return query ? teams.filter((team) => namesOf(team).some((name) => nameMatches(name, query))) : teams
}
