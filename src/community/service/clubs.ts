/*
 * Founds, changes, deletes and finds clubs. What users type is normalized or checked first, then
 * turned into database columns or procedure arguments, and the rows that come back become records.
 * Helpers throw, and the wrappers around the exported operations turn that into an error text;
 * `clubsById` has no such wrapper and throws to its caller. Handles are looked up in two places:
 * the club's own row for the present one, and `club_handles` for those it has or had.
 */
import { backend } from '@/backend/client'
import { messageOf } from '@/backend/errors'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { genClubCode, isValidHandle, normalizeCode, normalizeHandle } from '../handles'
import type { Club, ClubMember, MyClub } from '../records'
import {
  changedRow,
  dataOrThrow,
  findOne,
  isId,
  recordOf,
  recordsOf,
  requireChangedRow,
  resultOrError,
  throwRefusal,
} from './answers'
import { callProcedure, callProcedureForRow, clubAdminsAvailable, substringFilter } from './lookups'
import { addClubVenue, textOrNull } from './venues'

export const CLUB_NAME_MAX = 80
const SHORTEST_NAME = 2

export type ClubPatch = Partial<
  Pick<
    Club,
    'name' | 'kind' | 'description' | 'website' | 'discord' | 'factionId' | 'homeVenueId' | 'joinPolicy'
  >
>
export type NewClub = ClubPatch & Pick<Club, 'name' | 'handle' | 'kind' | 'joinPolicy'>

/**
 * Trims before measuring, so " A " counts as one character and is refused.
 */
const checkedName = (name: string): string =>
  name.trim().length < SHORTEST_NAME ? throwRefusal(tr('Give the club a name.')) : name.trim()

/** The database columns for the fields that are given. */
function clubColumns(fields: ClubPatch): Record<string, unknown> {
  const columns: Record<string, unknown> = {}
  // Tests for undefined rather than for a falsy value, so that an empty name is refused instead of
  // silently skipped.
  if (fields.name !== undefined) columns.name = checkedName(fields.name)
  if (fields.kind) columns.kind = fields.kind
  if (fields.joinPolicy) columns.join_policy = fields.joinPolicy
  // `in` tells a field that is left out from one that is given without a value. The first leaves
  // its column alone; the second is written, which lets a form clear it.
  for (const key of ['description', 'website', 'discord'] as const)
    if (key in fields) columns[key] = textOrNull(fields[key])
  // An empty or undefined id is stored as null, which removes the link to the faction, and below
  // to the home venue.
  if ('factionId' in fields) columns.faction_id = fields.factionId || null
  if ('homeVenueId' in fields) columns.home_venue_id = fields.homeVenueId || null
  return columns
}

// ---- Founding and changing ----

const CODE_TRIES = 3

/** Inserts a club, and tries again if its random join code already belongs to another club. */
async function insertClub(handle: string, userId: string, columns: Record<string, unknown>): Promise<Club> {
  // Each round draws a new join code. Just a clash of that code leads to another round; other
  // errors end the loop.
  for (let tries = 0; tries < CODE_TRIES; tries++) {
    const { data, error } = await backend
      .from('clubs')
      .insert({ ...columns, handle, created_by: userId, join_code: genClubCode() })
      .select('*')
      .single()
    if (!error) return recordOf<Club>(data)
    const message = messageOf(error)
    if (/join_code/.test(message)) continue
    // Anything but a duplicate handle is passed on as it is, for `resultOrError` to put into
    // words.
    if (!/handle/.test(message) || !/duplicate|unique/i.test(message)) throw error
    // The holder is either someone else's club or the user's own from a lost attempt. Creator and
    // name together tell them apart, and the name compared is the trimmed one that was inserted.
    const holder = await clubWhere('handle', handle)
    // If an earlier attempt has created the club but its answer got lost, update that club.
    if (holder?.createdBy === userId && holder.name === columns.name)
      return changedRow<Club>(backend.from('clubs').update(columns).eq('id', holder.id).select('*').single())
    throwRefusal(tr('That handle is taken.'))
  }
  // Reached after three join codes in a row were taken.
  return throwRefusal(tr('Could not create the club. Try again.'))
}

/**
 * The home venue is added to the club's venues last, as that needs the id of the new club.
 */
export const createClub = (userId: string, { handle: typed, ...fields }: NewClub) =>
  resultOrError(async () => {
    const handle = normalizeHandle(typed)
    if (!isValidHandle(handle)) throwRefusal(tr('A handle is 3 to 24 letters, digits or underscores.'))
    const club = await insertClub(handle, userId, clubColumns(fields))
    if (club.homeVenueId) await addClubVenue(club.id, club.homeVenueId)
    return club
  })

export const updateClub = (id: string, patch: ClubPatch) =>
  resultOrError(() => {
    // Trimmed first and cut second, so spaces around a name of 80 characters don't cost it any
    // letters. A patch without a name adds no `name` key, and the column stays as it is.
    const name = patch.name === undefined ? {} : { name: cutText(checkedName(patch.name), CLUB_NAME_MAX) }
    const columns = clubColumns({ ...patch, ...name })
    return changedRow<Club>(backend.from('clubs').update(columns).eq('id', id).select('*').single())
  })

/**
 * Asks for the deleted id back, since a delete that matches no row is not an error by itself.
 */
export const deleteClub = (id: string) =>
  resultOrError(() =>
    requireChangedRow(
      backend.from('clubs').delete().eq('id', id).select('id'),
      tr('Only the club’s owner can delete it.'),
    ),
  )

export const changeClubHandle = (id: string, handle: string) =>
  callProcedureForRow<Club>(
    'change_club_handle',
    { p_club: id, p_handle: normalizeHandle(handle) },
    { ownerOnly: true },
  )

export const transferClubOwnership = (id: string, userId: string) =>
  callProcedure('transfer_club_ownership', { p_club: id, p_user: userId }, { ownerOnly: true })

// ---- Finding ----

async function clubWhere(column: 'id' | 'handle' | 'join_code', value: string): Promise<Club | undefined> {
  return recordsOf<Club>(await dataOrThrow(backend.from('clubs').select('*').eq(column, value)))[0]
}

/**
 * A malformed id isn't sent to the database. It gives the same answer as an id that no club has.
 */
export const getClubById = (id: string) =>
  findOne(async () => (isId(id) ? clubWhere('id', id) : undefined), tr('No such club.'))

export const getClubByCode = (code: string) =>
  findOne(() => clubWhere('join_code', normalizeCode(code)), tr('No club with that code.'))

/** Id of the club that has or had a handle. */
async function holderOf(handle: string): Promise<string | undefined> {
  const rows = await dataOrThrow<{ club_id: string }[]>(
    backend.from('club_handles').select('club_id').eq('handle', handle),
  )
  return rows[0]?.club_id
}

/**
 * Sets `movedFrom` if the club now goes by another handle. When "old_name" leads to a club called
 * "new_name", the caller gets that club with `movedFrom` "old_name" and can tell that the handle
 * is outdated.
 */
async function clubMovedFrom(handle: string): Promise<Club | undefined> {
  if (!isValidHandle(handle) || !(await clubAdminsAvailable())) return undefined
  const id = await holderOf(handle)
  const club = id && (await clubWhere('id', id))
  if (!club) return undefined
  return club.handle === handle ? club : { ...club, movedFrom: handle }
}

/** Finds a club by its handle, or by one that it had before. */
export const getClubByHandle = (typed: string) =>
  findOne(async () => {
    const handle = normalizeHandle(typed)
    // Present handles come first; the history is searched just when no club has the handle now.
    return (await clubWhere('handle', handle)) ?? clubMovedFrom(handle)
  }, tr('No club with that handle.'))

export const searchClubs = (text: string, limit = 30) =>
  resultOrError(async () => {
    const handle = normalizeHandle(text)
    const query = backend.from('clubs').select('*').order('name').limit(limit)
    // If normalizing leaves nothing of the text, there is no filter, and the first clubs by name
    // are returned, up to `limit`.
    const found = handle
      ? query.or(`${substringFilter('name', text.trim())},${substringFilter('handle', handle)}`)
      : query
    return recordsOf<Club>(await dataOrThrow(found))
  })

/** Whether a club may take a handle; null if that can't be checked. */
export async function clubHandleFree(typed: string, clubId: string): Promise<boolean | null> {
  const handle = normalizeHandle(typed)
  if (!isValidHandle(handle)) return null
  try {
    // Looks in the history and among the present handles at once; the history wins if both answer.
    // A handle that club c1 once had is free for c1, but taken for c2.
    const [held, present] = await Promise.all([holderOf(handle), clubWhere('handle', handle)])
    const holder = held ?? present?.id
    return !holder || holder === clubId
  } catch {
    // A failed lookup must not pass for a free or a taken handle.
    return null
  }
}

/** The player's clubs, including those that they have only asked to join. */
export const listMyClubs = (userId: string) =>
  resultOrError(async () => {
    const rows = await dataOrThrow<object[]>(backend.from('club_members').select('*').eq('user_id', userId))
    const mine = recordsOf<ClubMember>(rows)
    const clubs = await clubsById(mine.map(({ clubId }) => clubId))
    return mine
      .flatMap(({ clubId, role, status }): MyClub[] => {
        // A membership whose club didn't come back is left out, so one missing club doesn't break
        // the list.
        const club = clubs.get(clubId)
        return club ? [{ club, role, status }] : []
      })
      .sort((a, b) => a.club.name.localeCompare(b.club.name))
  })

/**
 * Ids without a club are absent from the map, so callers have to expect undefined. An empty list
 * is answered without a query.
 */
export async function clubsById(ids: readonly string[]): Promise<Map<string, Club>> {
  if (!ids.length) return new Map()
  const rows = await dataOrThrow<object[]>(backend.from('clubs').select('*').in('id', ids))
  return new Map(recordsOf<Club>(rows).map((club) => [club.id, club]))
}
