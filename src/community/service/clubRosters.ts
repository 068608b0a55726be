/*
 * Reads, adds and removes the army lists in a club's collection. Each operation runs inside
 * `resultOrError`, so callers get data or an error text instead of an exception. Writes ask for
 * the affected rows back and judge by them whether the change went through.
 */
import { backend } from '@/backend/client'
import type { ClubRoster } from '../records'
import { changedRow, dataOrThrow, recordsOf, resultOrError, throwRefusal } from './answers'
import { nameOf, playerNames } from './lookups'
import { textOrNull } from './venues'

// Lists that a club keeps for everybody to open.

/** The club's army lists, latest first. */
export const listClubRosters = (clubId: string) =>
  resultOrError(async () => {
    const query = backend.from('club_rosters').select('*').eq('club_id', clubId)
    const armies = recordsOf<ClubRoster>(await dataOrThrow(query.order('created_at', { ascending: false })))
    // One lookup fetches the names for the whole list. An army whose adder has no known name goes
    // without `addedByName`.
    const names = await playerNames(armies.map(({ addedBy }) => addedBy))
    return armies.map((army): ClubRoster => {
      const addedByName = nameOf(names.get(army.addedBy))
      return { ...army, ...(addedByName && { addedByName }) }
    })
  })

export type NewClubRoster = Pick<ClubRoster, 'clubId' | 'name' | 'factionId' | 'points' | 'list' | 'note'>

export const insertClubRoster = (userId: string, army: NewClubRoster) =>
  resultOrError(() => {
    const row = {
      club_id: army.clubId,
      added_by: userId,
      name: army.name,
      faction_id: army.factionId,
      points: army.points,
      list: army.list,
      note: textOrNull(army.note),
    }
    return changedRow<ClubRoster>(backend.from('club_rosters').insert(row).select('*').single())
  })

/** Succeeds if the army is gone, no matter who removed it. */
export const removeClubRoster = (id: string) =>
  resultOrError(async () => {
    const armies = () => backend.from('club_rosters')
    // Deleting no row is ambiguous: the army may be gone already, or the delete was refused. So
    // look again: no row left counts as success, a remaining one as a refusal.
    const removed = await dataOrThrow<object[]>(armies().delete().eq('id', id).select('id'))
    const left = removed.length ? [] : await dataOrThrow<object[]>(armies().select('id').eq('id', id))
    return left.length ? throwRefusal() : (true as const)
  })
