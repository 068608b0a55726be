import { backend } from '@/backend/client'
import { tableExistenceCheck } from '@/backend/rows'
import type { PlayerNames } from '../records'
import { dataOrThrow, type RefusalContext, recordOf, resultOrError } from './answers'

/** Runs a procedure that returns nothing. */
export const callProcedure = (procedure: string, args: object, context?: RefusalContext) =>
  resultOrError(async () => {
    await dataOrThrow(backend.rpc(procedure, args))
    return true as const
  }, context)

/** Runs a procedure that returns a row. */
export const callProcedureForRow = <T>(procedure: string, args: object, context?: RefusalContext) =>
  resultOrError(async () => recordOf<T>(await dataOrThrow(backend.rpc(procedure, args))), context)

// ---- Lookups ----

const probe = (table: string, column: string) =>
  tableExistenceCheck(() => backend.from(table).select(column).limit(1))

/** Whether the service supports former handles, suggested changes and handing a club over. */
export const clubAdminsAvailable = probe('club_handles', 'handle')
export const clubInvitesAvailable = probe('club_invites', 'club_id')
export const communitySettingsAvailable = probe('community_settings', 'user_id')

/** As many ids as fit into the address of one request. */
const IDS_AT_ONCE = 300

/**
 * The names of players by id, loaded for a whole list at once. Players whose names can't be loaded are missing from the
 * map.
 */
export async function playerNames(ids: readonly (string | undefined)[]): Promise<Map<string, PlayerNames>> {
  const distinct = [...new Set(ids.filter((id) => !!id) as string[])]
  const parts = Array.from({ length: Math.ceil(distinct.length / IDS_AT_ONCE) }, (_, part) =>
    distinct.slice(part * IDS_AT_ONCE, (part + 1) * IDS_AT_ONCE),
  )
  const pages = await Promise.all(
    parts.map((part) => backend.from('profiles').select('id, username, display_name').in('id', part)),
  )
  const rows = pages.flatMap(({ data }) => data ?? []).map(recordOf<PlayerNames & { id: string }>)
  return new Map(rows.map(({ id, ...names }) => [id, names]))
}

export const nameOf = (names: PlayerNames | undefined): string | undefined =>
  names?.displayName || (names?.username ? `@${names.username}` : undefined)

/** The name by which a player is sorted. */
export const nameForSorting = ({ displayName, username }: PlayerNames): string =>
  displayName || username || ''

// ---- Searches ----

/** Fewest letters for which a search asks the service. */
export const SHORTEST_SEARCH = 2

/** Escapes typed text for a pattern. An asterisk can't be escaped, so it matches any character. */
export const escapedPattern = (text: string): string => text.replace(/[\\%_]/g, '\\$&').replaceAll('*', '_')

/** A filter for a column that contains a text, quoted so that it can't add conditions of its own. */
export const substringFilter = (column: string, text: string): string =>
  `${column}.ilike."*${escapedPattern(text).replace(/["\\]/g, '\\$&')}*"`
