import { backend } from '@/backend/client'
import { tr } from '@/i18n/tr'
import type { Club, Venue } from '../records'
import {
  changedRow,
  dataOrThrow,
  findOne,
  isDuplicateKeyError,
  isId,
  recordsOf,
  requireChangedRow,
  resultOrError,
  throwRefusal,
} from './answers'
import { callProcedure, substringFilter } from './lookups'

const SHORTEST_NAME = 2

/** The trimmed text; null if it is empty. */
export const textOrNull = (text: string | null | undefined): string | null => text?.trim() || null

export const searchVenues = (text: string, limit = 30) =>
  resultOrError(async () => {
    const typed = text.trim()
    const query = backend.from('venues').select('*').order('name').limit(limit)
    const found = typed
      ? query.or(`${substringFilter('name', typed)},${substringFilter('city', typed)}`)
      : query
    return recordsOf<Venue>(await dataOrThrow(found))
  })

export const getVenue = (id: string) =>
  findOne(async () => {
    const rows = isId(id) ? await dataOrThrow<object[]>(backend.from('venues').select('*').eq('id', id)) : []
    return recordsOf<Venue>(rows)[0]
  }, tr('No such venue.'))

export type VenuePatch = Partial<
  Pick<Venue, 'name' | 'kind' | 'address' | 'city' | 'country' | 'website'> & {
    lat: number | null
    lng: number | null
  }
>

const TEXTS = ['address', 'city', 'country', 'website'] as const

/** The database columns for the fields that are given. */
function venueColumns(fields: VenuePatch): Record<string, unknown> {
  const columns: Record<string, unknown> = {}
  for (const key of ['kind', 'lat', 'lng'] as const) if (key in fields) columns[key] = fields[key]
  for (const key of TEXTS) if (key in fields) columns[key] = textOrNull(fields[key])
  if (fields.name !== undefined) columns.name = fields.name.trim()
  return columns
}

export type NewVenue = VenuePatch & Pick<Venue, 'name' | 'kind'> & Partial<Pick<Venue, 'visibility'>>

/** Creates a venue. Without a given `visibility`, a home is private and any other venue is public. */
export const createVenue = (userId: string, { visibility, ...fields }: NewVenue) =>
  resultOrError(async () => {
    if (fields.name.trim().length < SHORTEST_NAME) throwRefusal(tr('Give the venue a name.'))
    const row = {
      ...venueColumns(fields),
      visibility: visibility ?? (fields.kind === 'home' ? 'private' : 'public'),
      created_by: userId,
    }
    return changedRow<Venue>(backend.from('venues').insert(row).select('*').single())
  })

export const updateVenue = (id: string, patch: VenuePatch) =>
  resultOrError(() =>
    changedRow<Venue>(
      backend.from('venues').update(venueColumns(patch)).eq('id', id).select('*').single(),
      tr('Only whoever added this venue, or the admins of the club that keeps it, can change it.'),
    ),
  )

export const deleteVenue = (id: string) =>
  resultOrError(() =>
    requireChangedRow(
      backend.from('venues').delete().eq('id', id).select('id'),
      tr(
        'Only whoever added the venue, or the admins of the club that keeps it, can delete it, and only while no other club lists it.',
      ),
    ),
  )

/** Makes the club the venue's keeper, and adds the venue to the club's list. */
export const claimVenue = (venueId: string, clubId: string) =>
  callProcedure('claim_venue', { p_venue: venueId, p_club: clubId })

export const releaseVenue = (venueId: string, clubId: string) =>
  callProcedure('release_venue', { p_venue: venueId, p_club: clubId })

// ---- Where clubs play ----

/** A club's venues, or the clubs at a venue, in alphabetical order. */
async function linked<T>(link: 'club_id' | 'venue_id', by: 'club_id' | 'venue_id', id: string): Promise<T[]> {
  const links = await dataOrThrow<Record<string, string>[]>(
    backend.from('club_venues').select(link).eq(by, id),
  )
  if (!links.length) return []
  const table = link === 'club_id' ? 'clubs' : 'venues'
  const ids = links.map((row) => row[link]!)
  return recordsOf<T>(await dataOrThrow(backend.from(table).select('*').in('id', ids).order('name')))
}

export const listClubsAtVenue = (venueId: string) =>
  resultOrError(() => linked<Club>('club_id', 'venue_id', venueId))

export const listClubVenues = (clubId: string) =>
  resultOrError(() => linked<Venue>('venue_id', 'club_id', clubId))

export const addClubVenue = (clubId: string, venueId: string) =>
  resultOrError(async () => {
    const { error } = await backend.from('club_venues').insert({ club_id: clubId, venue_id: venueId })
    if (error && !isDuplicateKeyError(error)) throw error
    return true as const
  })

/**
 * Removes a venue from a club's list. The service also gives up the club's claim to the venue, if it has one, and
 * clears the venue as the club's home.
 */
export const removeClubVenue = (clubId: string, venueId: string) =>
  resultOrError(() =>
    requireChangedRow(
      backend.from('club_venues').delete().match({ club_id: clubId, venue_id: venueId }).select('venue_id'),
    ),
  )
