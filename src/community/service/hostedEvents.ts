import { backend } from '@/backend/client'
import { isBackendMissing, messageOf } from '@/backend/errors'
import type { FriendEvent, HostedEvent } from '../records'
import { dataOrThrow, recordsOf, resultOrError } from './answers'

const COLUMNS = 'id, code, name, kind, status, starts_on, venue_id, club_id'

/** Events of a club or a venue: the latest start first, those without a date last. */
const eventsWhere = (column: 'club_id' | 'venue_id', id: string) =>
  resultOrError(async () => {
    const query = () =>
      backend
        .from('events')
        .select(COLUMNS)
        .eq(column, id)
        .order('starts_on', { ascending: false, nullsFirst: false })
        .limit(40)
    const open = await query().eq('private', false)
    const message = open.error ? messageOf(open.error) : ''
    // A service without private events has no `private` column, so read the events without that filter.
    const unfiltered = isBackendMissing(message) && /private/i.test(message)
    return recordsOf<HostedEvent>(await dataOrThrow(unfiltered ? query() : Promise.resolve(open)))
  })

export const listClubEvents = (clubId: string) => eventsWhere('club_id', clubId)
export const listVenueEvents = (venueId: string) => eventsWhere('venue_id', venueId)

export const friendEvents = (friendId: string) =>
  resultOrError(async () => {
    const rows = await dataOrThrow<object[] | null>(backend.rpc('friend_events', { p_friend: friendId }))
    return recordsOf<FriendEvent>(rows).map((event) => ({
      ...event,
      dropped: event.dropped === true,
      iPlay: event.iPlay === true,
    }))
  })
