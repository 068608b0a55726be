import { unlessEmpty, withFields } from '@/basics/fields'
import { withNonEditChangeTime } from '@/lists/stamps'
import { instantOf } from '@/sync/times'
import { GAMES_MAX, type KTGameRecord, type KTRoster } from './records'

/** Adds a game at the front, in place of an older record of the same game. */
export const recordGame = (roster: KTRoster, game: KTGameRecord): KTRoster => ({
  ...roster,
  games: [game, ...(roster.games ?? []).filter(({ id }) => id !== game.id)].slice(0, GAMES_MAX),
})

/** Removes a game that was recorded by mistake. */
export function removeGame(roster: KTRoster, id: string): KTRoster {
  const { games = [], removedGames = [] } = roster
  const left = games.filter((game) => game.id !== id)
  return left.length === games.length
    ? roster
    : withFields(roster, {
        games: unlessEmpty(left),
        removedGames: [id, ...removedGames].slice(0, GAMES_MAX),
      })
}

/**
 * Merges two versions of a roster: keeps the one edited last, with the games of both and the `updatedAt` of `roster`.
 */
export function mergeRosterVersions(roster: KTRoster, other: KTRoster): KTRoster {
  const { games = [], removedGames = [] } = roster
  const removed = [...new Set([...removedGames, ...(other.removedGames ?? [])])]
  const own = games.filter(({ id }) => !removed.includes(id))
  const known = new Set([...removed, ...own.map(({ id }) => id)])
  const more = (other.games ?? []).filter(({ id }) => !known.has(id))
  const editedLast = editTime(other) > editTime(roster) ? other : roster
  if (!more.length && removed.length === removedGames.length && editedLast === roster) return roster
  const all = [...own, ...more].sort((a, b) => (a.at < b.at ? 1 : a.at > b.at ? -1 : 0))
  return withFields(withNonEditChangeTime(editedLast, roster.updatedAt), {
    games: unlessEmpty(all.slice(0, GAMES_MAX)),
    removedGames: unlessEmpty(removed.slice(0, GAMES_MAX)),
  })
}

const editTime = ({ editedAt, updatedAt }: KTRoster): number => instantOf(editedAt ?? updatedAt)
