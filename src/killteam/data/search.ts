import { memoize } from '@/basics/memoize'
import { nameMatches, normalizeSearch, searchable } from '@/basics/searching'
import type { KTTeam } from './records'

const namesOf = memoize((team: KTTeam) => [team, ...team.operatives].map(({ name }) => searchable(name)))

/** Teams that match the search by their own name or the name of one of their operatives. */
export function teamsMatching(teams: readonly KTTeam[], sought: string): readonly KTTeam[] {
  const query = normalizeSearch(sought)
  return query ? teams.filter((team) => namesOf(team).some((name) => nameMatches(name, query))) : teams
}
