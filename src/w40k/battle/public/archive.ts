/*
 * Publishes played lists to the backend and reads finished games back from it. Writing is best
 * effort: `publishList` and `syncOwnedLists` log a failure as a warning and don't throw. Browsing
 * goes through `resultOrError`, so that the caller gets an answer to inspect. Rows from the
 * backend are turned into the app's own records field by field, with defaults for missing values.
 */
import { backend } from '@/backend/client'
import { isNetworkFailure, messageOf } from '@/backend/errors'
import { portionsOf } from '@/backend/portions'
import { dataOrThrow, recordOf } from '@/backend/rows'
import { exhaustiveRecord, withFields } from '@/basics/fields'
import { asRecord, asText, asTexts, finiteNumber } from '@/basics/readers'
import { playerName } from '@/events/records'
import { type EventServiceResult, resultOrError } from '@/events/service/answers'
import { Factions } from '@/theme/factionThemes'
import { EDITION_IF_UNNAMED } from '@/w40k/data/editionIds'
import { type ArchivedList, archiveRoster } from '@/w40k/lists/archive'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import type { Roster } from '@/w40k/lists/records'
import { isArchivedList } from '../store/readers'

// The public archive of lists that were played and of finished games.

function log(what: string, error: unknown): undefined {
  // Returns undefined so that a caller can log a failure and give up in one statement.
  console.warn(`${what} ${isNetworkFailure(error) ? 'offline' : 'failed'}:`, messageOf(error))
  return undefined
}

// ---- Lists ----

/** Returns the list's id once it is published, whether by this player or somebody else. */
export async function publishList(list: ArchivedList | undefined): Promise<string | undefined> {
  // Without an id or a faction, nothing is sent and the caller gets no id.
  if (!list?.id || !list.faction) return undefined
  // Absent values are sent as null, because JSON leaves out undefined fields.
  const row = {
    id: list.id,
    edition: list.edition ?? null,
    faction: list.faction,
    faction_name: list.factionName,
    detachments: list.detachments,
    disposition: list.disposition ?? null,
    points: list.points,
    points_limit: list.pointsLimit ?? null,
    battle_ready: list.battleReady === true,
    units: list.units,
  }
  try {
    // A row that already has this id is left as it is and isn't an error, so the id is returned in
    // that case, too.
    await dataOrThrow(backend.from('army_lists').upsert(row, { onConflict: 'id', ignoreDuplicates: true }))
    return list.id
  } catch (error) {
    return log('publishList', error)
  }
}

/** Maximum total length of the ids in the address of one request. */
const ADDRESS_LETTERS = 8000

/** Notes which of the published lists are the player's own. */
export async function syncOwnedLists(userId: string, rosters: readonly Roster[]): Promise<void> {
  if (!rosters.length) return
  // Maps the id under which each roster would be published to the roster's own id. If two rosters
  // give the same archive id, the later one is noted.
  const rosterOf = new Map(
    rosters.map((roster) => [archiveRoster(roster, rosterPoints(roster)).id, roster.id]),
  )
  try {
    const found: { id: string }[] = []
    // The ids are part of the request's address, so a long collection is asked for in several
    // requests, one after the other.
    for (const ids of portionsOf([...rosterOf.keys()], ADDRESS_LETTERS))
      found.push(
        ...(await dataOrThrow<{ id: string }[]>(backend.from('army_lists').select('id').in('id', ids))),
      )
    if (!found.length) return
    // Only ids found in the archive get a row; lists that were never published are passed over.
    const rows = found.map(({ id }) => ({
      user_id: userId,
      list_id: id,
      roster_id: rosterOf.get(id) ?? null,
    }))
    // A pair of user and list that is already noted stays unchanged, including its `roster_id`, so
    // this can be repeated at any time.
    const options = { onConflict: 'user_id,list_id', ignoreDuplicates: true }
    await dataOrThrow(backend.from('army_list_owners').upsert(rows, options))
  } catch (error) {
    log('syncOwnedLists', error)
  }
}

// ---- Games ----

/** A finished game, seen from side A. */
export interface PublicBattle {
  id: string
  playedOn: string
  /** Pass the `createdAt` of the last game as `before` to get the next page. */
  createdAt: string
  source: string
  pointsLimit?: number
  /**
   * Empty if the row names no faction, unlike `factionB`, which may be undefined.
   */
  factionA: string
  factionB?: string
  scoreA: number
  scoreB: number
  result: string
  missionA?: string
  missionB?: string
  roundsPlayed?: number
  completed: boolean
  playerA?: string
  playerB?: string
  eventName?: string
  /**
   * Undefined if the game has no list or its list can't be read; the game itself is still shown.
   */
  listA?: ArchivedList
  listB?: ArchivedList
}

/**
 * Fills the gaps of a stored list first and checks the result afterwards, so a list that lacks
 * only its edition or detachments isn't dropped for that.
 */
function readList(value: unknown): ArchivedList | undefined {
  const row = asRecord(value)
  if (!row) return undefined
  const {
    id,
    edition,
    faction,
    factionName,
    detachments,
    disposition,
    points,
    pointsLimit,
    battleReady,
    units,
  } = recordOf<Partial<ArchivedList>>(row)
  const list = exhaustiveRecord<Partial<ArchivedList>>({
    id,
    edition: edition ?? EDITION_IF_UNNAMED,
    faction: faction ?? '',
    // Prefer the faction name that the app knows: the stored one was sent by a player.
    factionName: Factions[faction ?? '']?.name ?? factionName ?? '',
    detachments: asTexts(detachments) ?? [],
    disposition: asText(disposition),
    points: finiteNumber(points),
    pointsLimit,
    battleReady: battleReady === true || undefined,
    units: units ?? [],
  })
  // Defaults can't make up for everything, such as a missing id, so the completed list must still
  // pass the check.
  return isArchivedList(list) ? (list as ArchivedList) : undefined
}

/**
 * Scores, completion and lists are read from the raw row under the column names, the remaining
 * fields from the converted record. Player names pass through `playerName` only if there is one.
 */
function toPublicBattle(row: Record<string, unknown>): PublicBattle {
  const battle = recordOf<PublicBattle>(row)
  return withFields(battle, {
    factionA: battle.factionA ?? '',
    scoreA: finiteNumber(row.score_a),
    scoreB: finiteNumber(row.score_b),
    result: battle.result ?? 'draw',
    completed: row.completed === true,
    playerA: battle.playerA && playerName(battle.playerA),
    playerB: battle.playerB && playerName(battle.playerB),
    listA: readList(row.list_a),
    listB: readList(row.list_b),
  })
}

export interface ArchiveOptions {
  limit?: number
  /** The `createdAt` of the last game already loaded. */
  before?: string
  faction?: string
  source?: string
  points?: number
}

/** Returns the newest games first. */
export const browseBattles = (options: ArchiveOptions = {}): Promise<EventServiceResult<PublicBattle[]>> =>
  resultOrError(async () => {
    // Options that weren't given are sent as null, except the limit, which is 50 by default.
    const rows = await dataOrThrow<Record<string, unknown>[] | null>(
      backend.rpc('browse_battles', {
        p_limit: options.limit ?? 50,
        p_before: options.before ?? null,
        p_faction: options.faction ?? null,
        p_source: options.source ?? null,
        p_points: options.points ?? null,
      }),
    )
    // An answer of null counts as no games.
    return (rows ?? []).map(toPublicBattle)
  })

export interface ArchiveSummary {
  battles: number
  lists: number
  newest?: string
}

export async function browseBattlesSummary(): Promise<ArchiveSummary> {
  const { data } = await resultOrError(() =>
    dataOrThrow<object | null>(backend.rpc('browse_battles_summary')),
  )
  // The zeros come first so that the counts received replace them. Without data they remain, so
  // the caller can't tell a failed request from an empty archive.
  return { battles: 0, lists: 0, ...(data && recordOf<Partial<ArchiveSummary>>(data)) }
}
