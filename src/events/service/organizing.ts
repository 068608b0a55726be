/*
 * Creates, changes and deletes events, and manages their co-organizers, invitations and league
 * point adjustments. Two kinds of database errors steer the writes: a missing column leads to
 * another attempt without it, for services that lack the column, and a duplicate key means either
 * that a code is taken or that the same request was sent before. Other errors end the call and
 * reach the caller as the error of its result.
 */
import { backend } from '@/backend/client'
import { ShownError } from '@/backend/errors'
import { dataOrThrow } from '@/backend/rows'
import { tr } from '@/i18n/tr'
import { genEventCode, PRIVATE_CODE_LENGTH } from '../codes'
import { type Event, toEvent } from '../records'
import {
  type EventServiceResult,
  isDuplicateKeyError,
  missingColumn,
  requireChangedRow,
  resultOrError,
} from './answers'

// Creates events, and saves their organizers' changes.

type RequiredSettings = Pick<Event, 'name' | 'kind' | 'pairing' | 'pointsLimit' | 'rounds'>
type OptionalSettings = Pick<
  Event,
  | 'registrationOpen'
  | 'maxPlayers'
  | 'startsOn'
  | 'location'
  | 'city'
  | 'lat'
  | 'lng'
  | 'description'
  | 'league'
  | 'campaign'
  | 'clubId'
  | 'venueId'
>
export type NewEvent = RequiredSettings &
  Partial<OptionalSettings> & {
    private?: boolean
    /** Random if missing. An event that is sent twice with the same code is created once. */
    code?: string
  }

/**
 * Creating an event and resetting its code both give up with `noCodeError` after this many codes
 * in a row were taken.
 */
const CODE_TRIES = 4
const noCodeError = () => new ShownError('could not allocate an event code')

/** Fields for which older services have no column. */
const LATER_COLUMNS = [
  'registration_open',
  'max_players',
  'city',
  'lat',
  'lng',
  'league',
  'club_id',
  'venue_id',
]

/**
 * Returns a copy, so the caller's row keeps its columns.
 */
const withoutColumns = (row: object, columns: readonly string[]): object =>
  Object.fromEntries(Object.entries(row).filter(([column]) => !columns.includes(column)))

/** Creates an event. Tries another random code if the first one belongs to an existing event. */
export const createEvent = (organizerId: string, event: NewEvent): Promise<EventServiceResult<Event>> =>
  resultOrError(async () => {
    const insert = (row: object) => backend.from('events').insert(row).select('*').single()
    for (let tries = 0; tries < CODE_TRIES; tries++) {
      // Without a length, `genEventCode` falls back on its own default.
      const drawn = genEventCode(event.private ? PRIVATE_CODE_LENGTH : undefined)
      // The caller's code is used for the first try only; later tries take the drawn one.
      // `campaign` and `private` are sent only when set, so an ordinary event doesn't need these
      // columns. They aren't among the later columns either: if the service lacks `private`,
      // creating a private event fails instead of storing it without the mark.
      const row = {
        code: (tries === 0 && event.code) || drawn,
        name: event.name,
        kind: event.kind,
        pairing: event.pairing,
        rounds: event.rounds,
        organizer_id: organizerId,
        points_limit: event.pointsLimit,
        registration_open: event.registrationOpen ?? true,
        max_players: event.maxPlayers ?? null,
        starts_on: event.startsOn ?? null,
        location: event.location ?? null,
        city: event.city ?? null,
        lat: event.lat ?? null,
        lng: event.lng ?? null,
        description: event.description ?? null,
        league: event.league ?? null,
        club_id: event.clubId ?? null,
        venue_id: event.venueId ?? null,
        ...(event.campaign && { campaign: event.campaign }),
        ...(event.private && { private: true }),
      }
      let answer = await insert(row)
      // The error names one column, but a service that lacks one may lack others, so all later
      // columns are removed at once. This keeps it to two inserts per try.
      if (answer.error && LATER_COLUMNS.includes(missingColumn(answer.error) ?? ''))
        answer = await insert(withoutColumns(row, LATER_COLUMNS))
      if (!answer.error) return toEvent(answer.data)
      if (!isDuplicateKeyError(answer.error)) throw answer.error
      // A drawn code that is taken belongs to some other event, so draw again. Only the caller's
      // own code can point to an earlier attempt.
      if (row.code !== event.code) continue
      // Return the event if an earlier attempt has created it and only the answer was lost.
      const known = { code: row.code, organizer_id: organizerId }
      // The organizer is part of the match, so that somebody else's event with the same code isn't
      // returned as this one. In that case nothing is found, and the loop goes on with a random
      // code.
      const stored = await dataOrThrow<Record<string, unknown> | null>(
        backend.from('events').select('*').match(known).maybeSingle(),
      )
      if (stored) return toEvent(stored)
    }
    throw noCodeError()
  })

/** Gives the event a new code. The old one stops working. */
export const resetEventCode = (eventId: string): Promise<EventServiceResult<string>> =>
  resultOrError(async () => {
    for (let tries = 0; tries < CODE_TRIES; tries++) {
      // The new code has the length for private events, whether or not the event is private.
      const code = genEventCode(PRIVATE_CODE_LENGTH)
      const answer = await backend.from('events').update({ code }).eq('id', eventId).select('id')
      // Only a taken code is worth another try. Any other error goes on to `requireChangedRow`,
      // together with the case that no event has this id.
      if (answer.error && isDuplicateKeyError(answer.error)) continue
      // The answer is already there, but the check takes a promise, so it is wrapped again.
      await requireChangedRow(Promise.resolve(answer))
      return code
    }
    throw noCodeError()
  })

/**
 * Null is allowed for every setting, to clear it, while an undefined one is left unchanged.
 * `private` is handled apart from the column table.
 */
export type EventPatch = Partial<{
  [Field in keyof (RequiredSettings & OptionalSettings)]: (RequiredSettings & OptionalSettings)[Field] | null
}> &
  Partial<Pick<Event, 'status' | 'currentRound'>> & {
    private?: boolean | null
    cutSize?: number | null
    campaignPhase?: unknown
  }

/** Each field's column. An empty "text" is stored as null. */
const COLUMNS: readonly [field: keyof EventPatch, column: string, kind?: 'text'][] = [
  ['league', 'league'],
  ['campaignPhase', 'campaign_phase'],
  ['campaign', 'campaign'],
  ['name', 'name'],
  ['status', 'status'],
  ['rounds', 'rounds'],
  ['currentRound', 'current_round'],
  ['registrationOpen', 'registration_open'],
  ['maxPlayers', 'max_players'],
  ['cutSize', 'cut_size'],
  ['startsOn', 'starts_on', 'text'],
  ['location', 'location', 'text'],
  ['city', 'city', 'text'],
  ['lat', 'lat'],
  ['lng', 'lng'],
  ['description', 'description', 'text'],
  ['pointsLimit', 'points_limit'],
  ['clubId', 'club_id', 'text'],
  ['venueId', 'venue_id', 'text'],
]
/**
 * An update may go through without these columns. If another one is missing, the whole update
 * fails, so that the organizer learns that the change wasn't stored.
 */
const DROPPABLE_COLUMNS = ['cut_size', 'league', 'campaign_phase']

export const updateEvent = (eventId: string, patch: EventPatch): Promise<EventServiceResult<true>> =>
  resultOrError(async () => {
    const send = (row: object) => backend.from('events').update(row).eq('id', eventId).select('id')
    // The mere presence of `private` counts, and anything but true is stored as false. The other
    // fields are skipped when undefined. So `{ private: null, city: '' }` becomes `private: false`
    // and `city: null`.
    let row: object = {
      ...('private' in patch && { private: patch.private === true }),
      ...Object.fromEntries(
        COLUMNS.filter(([field]) => patch[field] !== undefined).map(([field, column, kind]) => [
          column,
          kind === 'text' ? patch[field] || null : patch[field],
        ]),
      ),
    }
    let answer = await send(row)
    // Each round removes the one column that the last error named, so there are at most as many
    // repeats as droppable columns. A patch of name, cut size and league on a service without the
    // last two is sent three times, and the third attempt stores the name.
    for (const _ of DROPPABLE_COLUMNS) {
      const column = answer.error && missingColumn(answer.error)
      // Leaves the loop on success as well as on an error that dropping a column can't cure.
      if (!column || !DROPPABLE_COLUMNS.includes(column)) break
      row = withoutColumns(row, [column])
      // Stop if the service has none of the columns to change: storing nothing must not count as a success.
      if (!Object.keys(row).length) break
      answer = await send(row)
    }
    // If the loop stopped because no column was left, `answer` still holds the error about the
    // missing column, and the update is reported as failed.
    return requireChangedRow(Promise.resolve(answer))
  })

/** Returns how many players and games were deleted with the event. */
export const deleteEvent = (
  eventId: string,
  code: string,
): Promise<EventServiceResult<{ players: number; games: number }>> =>
  resultOrError(async () => {
    // One procedure deletes the event and counts what went with it. It gets the code as well as
    // the id.
    const removed = await dataOrThrow<{ players?: number; games?: number } | null>(
      backend.rpc('delete_event', { p_event: eventId, p_code: code }),
    )
    return { players: removed?.players ?? 0, games: removed?.games ?? 0 }
  })

// ---- Organizers and invitations ----

const run = (procedure: string, args: object): Promise<EventServiceResult<true>> =>
  resultOrError(async () => {
    // What the procedure returns is ignored; only a failure matters to the caller.
    await dataOrThrow(backend.rpc(procedure, args))
    return true as const
  })

export const addEventAdmin = (eventId: string, userId: string) =>
  run('add_event_admin', { p_event: eventId, p_user: userId })

/**
 * The user is passed as `p_to` here, not `p_user`: arguments are matched by name, so they must be
 * spelled as the procedure declares them.
 */
export const handOverEvent = (eventId: string, userId: string) =>
  run('hand_over_event', { p_event: eventId, p_to: userId })

/**
 * Deleting a row that doesn't exist is no error for the database, so the deleted rows are selected
 * and checked, with a message of its own for none.
 */
export const removeEventAdmin = (eventId: string, userId: string) =>
  resultOrError(() =>
    requireChangedRow(
      backend.from('event_admins').delete().match({ event_id: eventId, user_id: userId }).select('user_id'),
      tr('Nothing was removed.'),
    ),
  )

/** Invites a player. Does nothing if they are already invited. */
export const invitePlayer = (
  eventId: string,
  userId: string,
  invitedBy: string,
): Promise<EventServiceResult<true>> =>
  resultOrError(async () => {
    const invite = { event_id: eventId, user_id: userId, invited_by: invitedBy }
    // An existing invitation is left as it is, so `invited_by` keeps naming whoever invited the
    // player first.
    const options = { onConflict: 'event_id,user_id', ignoreDuplicates: true }
    await dataOrThrow(backend.from('event_invites').upsert(invite, options))
    return true as const
  })

/** Takes an invitation back, or declines one's own. */
export const removeInvite = (eventId: string, userId: string): Promise<EventServiceResult<true>> =>
  resultOrError(async () => {
    // Unlike with co-organizers, no deleted row is required: an invitation that is already gone
    // counts as success.
    await dataOrThrow(backend.from('event_invites').delete().match({ event_id: eventId, user_id: userId }))
    return true as const
  })

/** Returns how many were invited. */
export const inviteClubMembers = (eventId: string, clubId: string): Promise<EventServiceResult<number>> =>
  resultOrError(async () =>
    Number(
      (await dataOrThrow(backend.rpc('invite_club_members', { p_event: eventId, p_club: clubId }))) ?? 0,
    ),
  )

// ---- Adjustments of league points ----

export interface NewPointsAdjustment {
  eventId: string
  playerId: string
  points: number
  reason: string
  /** Identifies the adjustment: if it is sent again, only the last version counts. */
  key: string
}

export const addEventAdjustment = ({
  eventId,
  playerId,
  points,
  reason,
  key,
}: NewPointsAdjustment): Promise<EventServiceResult<true>> =>
  resultOrError(async () => {
    const row = { event_id: eventId, player_id: playerId, points, reason: reason.trim() }
    const insert = (values: object) => backend.from('event_adjustments').insert(values)
    // The first attempt is a plain insert, so that a duplicate key reveals an adjustment that was
    // sent before.
    let answer = await insert({ ...row, key })
    // An older service has no column `key`, so an adjustment that is sent twice counts twice.
    if (answer.error && missingColumn(answer.error) === 'key') answer = await insert(row)
    if (!answer.error) return true as const
    if (!isDuplicateKeyError(answer.error)) throw answer.error
    // The stored version is replaced, not added to: 5 points followed by 3 under the same key
    // leave one row with 3. The old row has to go first, or the insert would hit the same key
    // again.
    await dataOrThrow(backend.from('event_adjustments').delete().match({ event_id: eventId, key }))
    await dataOrThrow(insert({ ...row, key }))
    return true as const
  })

/**
 * Takes the id of the stored row, not the key that the adjustment was sent with.
 */
export const removeEventAdjustment = (id: string) =>
  resultOrError(() => requireChangedRow(backend.from('event_adjustments').delete().eq('id', id).select('id')))
