import { backend } from '@/backend/client'
import { messageOf } from '@/backend/errors'
import { portionsOf } from '@/backend/portions'
import { readAllPages } from '@/backend/readAllPages'
import { dataOrThrow, recordOf } from '@/backend/rows'
import { asTexts } from '@/basics/readers'
import { type GameStatsRow, type PublicGameStat, toStatsDbRow } from '../gameStats'
import { type EventServiceResult, resultOrError } from './answers'

// Sends finished games to the public statistics, and reads them.

/** Returns whether the service accepted the data. Failures are only logged to the console. */
async function send(procedure: string, args: object): Promise<boolean> {
  try {
    await dataOrThrow(backend.rpc(procedure, args))
    return true
  } catch (error) {
    console.warn(`${procedure} failed:`, messageOf(error))
    return false
  }
}

/** A signed-out request may hold 256 kB, and characters beyond ASCII take up to three bytes each. */
const MOST_LETTERS = 80_000

/** Sends games to the public statistics, or new scores for games already there. Returns whether all were accepted. */
export async function submitGameStats(rows: readonly GameStatsRow[]): Promise<boolean> {
  for (const portion of portionsOf(rows.map(toStatsDbRow), MOST_LETTERS))
    if (!(await send('submit_game_stats', { in_rows: portion }))) return false
  return true
}

/** Sends this phone's result of a linked game, which replaces the one that it sent before. */
export const postGameClaim = (row: GameStatsRow): Promise<boolean> =>
  send('post_game_claim', { in_key: row.gameKey, in_claim: toStatsDbRow(row) })

/**
 * The results that the two phones of a linked game have sent, one in `claim_a` and one in `claim_b`. In each, side A is
 * the player whose phone has sent it, and the fields have the names of database columns.
 */
export interface GameClaims {
  game_key: string
  claim_a: unknown
  claim_b: unknown
  status: string
}

/**
 * Fetches the results of linked games. A game is only returned if this account, or a phone that wasn't signed in, has
 * sent a result for it. Empty if the request fails.
 */
export async function fetchGameClaims(keys: readonly string[]): Promise<GameClaims[]> {
  if (!keys.length) return []
  const { data } = await resultOrError(() =>
    dataOrThrow<GameClaims[]>(backend.rpc('game_claims_of', { in_keys: keys })),
  )
  return data ?? []
}

const COLUMNS =
  'source,edition,points_limit,faction_a,detachments_a,faction_b,detachments_b,score_a,score_b,mission_a,mission_b,result,played_on'

/** The newest games of the public statistics. */
export const fetchGameStats = (limit = 2000): Promise<EventServiceResult<PublicGameStat[]>> =>
  resultOrError(async () => {
    const page = (from: number, to: number) =>
      backend.from('game_stats').select(COLUMNS).order('created_at', { ascending: false }).range(from, to)
    const rows = await dataOrThrow<Record<string, unknown>[]>(readAllPages(page, { most: limit }))
    return rows.map((row) => ({
      ...recordOf<PublicGameStat>(row),
      detachmentsA: asTexts(row.detachments_a) ?? [],
      detachmentsB: asTexts(row.detachments_b) ?? [],
    }))
  })
