/*
 * Loads the datasheets that a roster needs, works out its points and stores an archived copy with
 * the club.
 */
import { resultOrError } from '@/community/service/answers'
import { insertClubRoster } from '@/community/service/clubRosters'
import { cleanListName } from '@/lists/listNames'
import { ensureDatasheets } from '@/w40k/data/downloads'
import { archiveRoster } from '@/w40k/lists/archive'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import type { Roster } from '@/w40k/lists/records'

/** Adds a copy of a list, as it is now, to a club. */
export async function addClubRoster(clubId: string, userId: string, roster: Roster, note?: string) {
  // Must come before the points are worked out. If it fails, nothing is inserted and the caller
  // gets the error.
  const { error } = await resultOrError(() => ensureDatasheets(roster.edition))
  if (error !== null) return { data: null, error }
  const { name, factionId } = roster
  // Used for both the entry and the archive, so the two agree.
  const points = rosterPoints(roster)
  return insertClubRoster(userId, {
    clubId,
    name: cleanListName(name),
    factionId,
    points,
    list: archiveRoster(roster, points),
    note,
  })
}
