/*
 * Lists the events that a user has entered, with their army and whether their list is locked.
 * `listMyRegistrations` fetches the entries joined with their events, converts both with the row
 * readers, and lets `registrationOf` combine them.
 */
import { backend } from '@/backend/client'
import { dataOrThrow } from '@/backend/rows'
import { type Event, type EventPlayer, toEvent, toPlayer } from './records'
import { type EventServiceResult, resultOrError } from './service/answers'

/** An event that a list was entered in. */
export interface ListSubmission {
  eventId: string
  event: string
}

export interface Registration extends ListSubmission {
  /** True while the event keeps the user's list locked. */
  locked: boolean
  armyName: string | null
  factionId: string | null
}

type EnteredEvent = Pick<Event, 'id' | 'name' | 'status' | 'league'>

/**
 * Without league settings nothing is locked. The lock also ends by itself once the status is
 * neither "setup" nor "active".
 */
export const listsLockedFor = ({ league, status }: Pick<EnteredEvent, 'league' | 'status'>): boolean =>
  Boolean(league?.lockLists) && (status === 'setup' || status === 'active')

/** The user's army at the event, and whether their list is locked. */
export const registrationOf = (
  event: EnteredEvent,
  { armyName, factionId, dropped }: Pick<EventPlayer, 'armyName' | 'factionId' | 'dropped'>,
): Registration => ({
  eventId: event.id,
  event: event.name,
  locked: listsLockedFor(event) && !dropped,
  armyName: armyName ?? null,
  factionId: factionId ?? null,
})

type Row = Record<string, unknown>

export const listMyRegistrations = (userId: string): Promise<EventServiceResult<Registration[]>> =>
  resultOrError(async () => {
    const rows = await dataOrThrow<(Row & { event: Row | null })[]>(
      backend
        .from('event_players')
        .select('army_name, faction_id, dropped, event:events(id, name, status, league)')
        .eq('user_id', userId),
    )
    // An entry whose event is null is left out, as there is no name or status to build a
    // registration from.
    return rows.flatMap(({ event, ...entry }) =>
      event ? [registrationOf(toEvent(event), toPlayer(entry))] : [],
    )
  })
