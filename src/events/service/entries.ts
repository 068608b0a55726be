/*
 * Creates, changes and deletes rows of `event_players`, for players with an account and for guests
 * without one. Inputs with optional fields are translated into column names first, and the outcome
 * is handed back as a result with data or an error instead of an exception. Deleting is the one
 * change that looks into other tables beforehand, since games and team matches refer to entries
 * and teams.
 */
import { backend } from '@/backend/client'
import { ShownError } from '@/backend/errors'
import { dataOrThrow } from '@/backend/rows'
import { tr } from '@/i18n/tr'
import { normalizeGuestCode } from '../codes'
import type { CrusadeSnapshot } from '../crusadeSnapshot'
import { type EventPlayer, toPlayer } from '../records'
import { type EventServiceResult, guestClaimRefusal, requireChangedRow, resultOrError } from './answers'

// Lets players join events, and changes or removes their entries.

export interface EntryDetails {
  name: string
  factionId?: string
  detachments?: string[]
  armyName?: string
  alliance?: string
  crusade?: CrusadeSnapshot
}

/**
 * Missing fields become null or an empty list instead of being left out, so joining again without
 * a faction clears the stored one.
 */
const armyOf = ({ factionId, detachments, armyName }: EntryDetails) => ({
  faction_id: factionId ?? null,
  detachments: detachments ?? [],
  army_name: armyName ?? null,
})

/** Joining again changes the existing entry. */
export const joinEvent = (
  eventId: string,
  userId: string,
  entry: EntryDetails,
): Promise<EventServiceResult<EventPlayer>> =>
  resultOrError(async () => {
    // Alliance and crusade are only sent when they are set. Unlike the army fields, they keep
    // their stored values when a player joins again without them.
    const row = {
      event_id: eventId,
      user_id: userId,
      name: entry.name,
      ...armyOf(entry),
      ...(entry.alliance && { alliance: entry.alliance }),
      ...(entry.crusade && { crusade: entry.crusade }),
    }
    // The pair of event and user decides whether the upsert inserts or updates, so the table needs
    // a unique key on these two columns.
    const options = { onConflict: 'event_id,user_id' }
    return toPlayer(
      await dataOrThrow(backend.from('event_players').upsert(row, options).select('*').single()),
    )
  })

export const addGuest = (eventId: string, entry: EntryDetails): Promise<EventServiceResult<EventPlayer>> =>
  resultOrError(async () => {
    // A guest has no account by which an earlier entry could be found, so this is a plain insert.
    const row = { event_id: eventId, user_id: null, name: entry.name, ...armyOf(entry) }
    return toPlayer(await dataOrThrow(backend.from('event_players').insert(row).select('*').single()))
  })

/**
 * In a patch, null clears a field that allows it, while undefined leaves the stored value alone.
 */
export type EntryPatch = Partial<
  Pick<EventPlayer, 'name' | 'detachments' | 'dropped'> & {
    factionId: string | null
    armyName: string | null
    alliance: string | null
    crusade: CrusadeSnapshot | null
  }
>

const COLUMNS: readonly [field: keyof EntryPatch, column: string][] = [
  ['name', 'name'],
  ['factionId', 'faction_id'],
  ['detachments', 'detachments'],
  ['armyName', 'army_name'],
  ['dropped', 'dropped'],
  ['alliance', 'alliance'],
  ['crusade', 'crusade'],
]

export const updatePlayer = (entryId: string, patch: EntryPatch): Promise<EventServiceResult<true>> =>
  resultOrError(() => {
    // Only undefined is filtered out, so false and null get through: `{ dropped: false, name:
    // undefined }` sends just `dropped`.
    const present = COLUMNS.filter(([field]) => patch[field] !== undefined)
    const row = Object.fromEntries(present.map(([field, column]) => [column, patch[field]]))
    // An update that matches no row is no error for the database. Selecting the ids shows whether
    // a row was changed.
    return requireChangedRow(backend.from('event_players').update(row).eq('id', entryId).select('id'))
  })

/** Returns how many entries were renamed. */
export const renameMyEntries = (userId: string, name: string): Promise<EventServiceResult<number>> =>
  resultOrError(async () => {
    // Entries that already have this name are left out, so repeating the call returns 0.
    const query = backend.from('event_players').update({ name }).eq('user_id', userId)
    return (await dataOrThrow<object[] | null>(query.neq('name', name).select('id')))?.length ?? 0
  })

/** Deletes an entry that no game depends on. If that can't be checked, the entry stays. */
export const removePlayer = (entryId: string): Promise<EventServiceResult<true>> =>
  resultOrError(async () => {
    const namedIn = async (table: string, seats: readonly string[], id: string) => {
      // For the seats `p1` and `p2` and the id `x` this gives `p1.eq.x,p2.eq.x`, the
      // comma-separated form that `or` expects.
      const either = seats.map((seat) => `${seat}.eq.${id}`).join()
      return (await dataOrThrow<object[]>(backend.from(table).select('id').or(either).limit(1))).length > 0
    }
    const [paired, entry] = await Promise.all([
      namedIn('event_pairings', ['p1', 'p2'], entryId),
      dataOrThrow<{ team_id: string | null } | null>(
        backend.from('event_players').select('team_id').eq('id', entryId).maybeSingle(),
      ),
    ])
    if (paired)
      throw new ShownError(
        tr(
          'This player has already been paired. Removing them would delete their opponents’ games too. Drop them instead: their results stand and they stop being paired.',
        ),
      )
    // This check needs the team id from the query above, so it can't run alongside the first two.
    // An entry without a team skips it.
    if (entry?.team_id && (await namedIn('event_team_matches', ['t1', 't2'], entry.team_id)))
      throw new ShownError(
        tr(
          'This player’s team has already played a match. Removing them would leave the team short and orphan the match. Drop them, or take them off the team first.',
        ),
      )
    return requireChangedRow(backend.from('event_players').delete().eq('id', entryId).select('id'))
  })

/** Takes over the entry that an organizer made for a guest, and returns the event that it belongs to. */
export async function claimGuestEntry(
  typed: string,
): Promise<EventServiceResult<{ eventCode: string; eventName: string }>> {
  const { data } = await resultOrError(() =>
    dataOrThrow<{ error?: string; event_code?: string; event_name?: string } | null>(
      backend.rpc('claim_guest_entry', { p_code: normalizeGuestCode(typed) }),
    ),
  )
  // A refusal arrives as `error` inside the data, whereas a failed request leaves no data at all.
  // Both end here, as does an answer without an event code.
  if (data?.error || !data?.event_code) return { data: null, error: guestClaimRefusal(data?.error) }
  return { data: { eventCode: data.event_code, eventName: data.event_name ?? '' }, error: null }
}
