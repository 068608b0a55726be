import { backend } from '@/backend/client'
import { readAllPages } from '@/backend/readAllPages'
import { dataOrThrow, recordOf } from '@/backend/rows'
import { groupBy } from '@/basics/grouping'
import { asRecord, asTexts, finiteNumber } from '@/basics/readers'
import { type EventServiceResult, resultOrError } from '@/events/service/answers'
import { tr, withLocalDecimals } from '@/i18n/tr'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { readSharedArmy } from '@/w40k/sharing/sharedArmy'
import type { FactionStats } from '../log/publicStats'
import { byWinRate } from '../log/stats'

// Tournament results that the service's operator may have imported from other sources.

/** The sources ask for exactly this wording, in every language. */
export const META_ATTRIBUTION = 'Tournament win rates via Warp Friends'
export const LH_ATTRIBUTION = 'Tournament matchups via Listhammer'
export const TOURNEY_ATTRIBUTION = 'Results and lists via 40kstats (Tabletop Battles / Goonhammer)'
export const TOURNEY_ATTRIBUTION_URL = process.env.EXPO_PUBLIC_TOURNEY_SOURCE ?? ''

// ---- Whether the service has tournament results ----

let enabled = false

/**
 * Whether there are tournament results. Call this before reading or showing any. If the service doesn't answer, the
 * last known value is returned.
 */
export async function fetchTournamentsEnabled(): Promise<boolean> {
  const { data, error } = await resultOrError(() =>
    dataOrThrow<{ value: unknown } | null>(
      backend.from('app_config').select('value').eq('key', 'tournament_results').maybeSingle(),
    ),
  )
  if (error === null) enabled = asRecord(data?.value)?.enabled !== false
  return enabled
}

// ---- Weekly results of factions ----

/** A faction's results in one week: all its games, or those with one force disposition. */
export interface MetaFactionRow {
  /** First day of the week. */
  periodStart: string
  /** Undefined for a faction that wasn't recognised. */
  factionId?: string
  /** The Force Disposition that the faction played; empty in the row that counts all its games. */
  disposition: string
  wins: number
  games: number
}

type Row = Record<string, unknown>

const rowsOf = async (request: PromiseLike<{ data: unknown; error: unknown }>): Promise<Row[]> =>
  (await resultOrError(() => dataOrThrow<Row[] | null>(request))).data ?? []

const isOverall = ({ disposition }: MetaFactionRow) => disposition === ''

const total = (rows: readonly MetaFactionRow[]) => {
  const games = rows.reduce((sum, row) => sum + row.games, 0)
  const wins = rows.reduce((sum, row) => sum + row.wins, 0)
  return { games, wins, losses: games - wins, winRate: games ? wins / games : 0 }
}

/** Leaves out weeks in which nobody has won yet: their games are still being counted. */
export function completeWeeks(rows: readonly MetaFactionRow[]): readonly MetaFactionRow[] {
  const weeks = groupBy(rows.filter(isOverall), ({ periodStart }) => periodStart)
  const open = new Set(
    [...weeks].flatMap(([week, its]) => {
      const { games, wins } = total(its)
      return games > 0 && wins === 0 ? [week] : []
    }),
  )
  return open.size ? rows.filter(({ periodStart }) => !open.has(periodStart)) : rows
}

const MOST_FACTION_ROWS = 20_000

/** Weekly tournament results of the factions, newest week first. Empty if they can't be read. */
export async function fetchMetaFactionStats(): Promise<readonly MetaFactionRow[]> {
  // The same direction for all columns, to match the database index.
  const newestFirst = { ascending: false }
  const page = (from: number, to: number) =>
    backend
      .from('meta_faction_stats')
      .select('period_start,faction_id,disposition,wins,games')
      .order('period_start', newestFirst)
      .order('faction_raw', newestFirst)
      .order('disposition', newestFirst)
      .range(from, to)
  const rows = await rowsOf(readAllPages(page, { most: MOST_FACTION_ROWS }))
  return completeWeeks(
    rows.map((row) => ({
      ...recordOf<MetaFactionRow>(row),
      factionId: (row.faction_id as string) || undefined,
    })),
  )
}

/** Halves the sum, since each game is counted in the rows of both its players. */
export const metaGamesPlayed = (rows: readonly MetaFactionRow[]): number =>
  Math.round(total(rows.filter(isOverall)).games / 2)

export interface DispositionStat {
  name: string
  games: number
  wins: number
  losses: number
  winRate: number
}

/** Results by disposition, of all factions or one; the most played first. */
export const dispositionStats = (rows: readonly MetaFactionRow[], factionId?: string): DispositionStat[] =>
  [
    ...groupBy(
      rows.filter((row) => !isOverall(row) && (!factionId || row.factionId === factionId)),
      ({ disposition }) => disposition,
    ),
  ]
    .map(([name, its]) => ({ name, ...total(its) }))
    .sort((a, b) => b.games - a.games)

/**
 * Adds the weekly tournament results from outside sources to the results of the app's own players. Average scores and
 * breakdowns still cover only the app's players.
 */
export function mergeMetaIntoFactions(
  factions: FactionStats[],
  rows: readonly MetaFactionRow[],
): FactionStats[] {
  if (!rows.length) return factions
  const sums = new Map(
    [...groupBy(rows.filter(isOverall), ({ factionId }) => factionId)].map(([id, its]) => [id, total(its)]),
  )
  const known = new Set(factions.map(({ factionId }) => factionId))
  const merged = factions.map((faction) => {
    const more = sums.get(faction.factionId)
    if (!more) return faction
    const games = faction.games + more.games
    const wins = faction.wins + more.wins
    const losses = faction.losses + more.losses
    return { ...faction, games, wins, losses, winRate: games ? (wins + faction.draws / 2) / games : 0 }
  })
  const added = [...sums].flatMap(([factionId, sum]): FactionStats[] =>
    known.has(factionId)
      ? []
      : [
          {
            factionId,
            ...sum,
            draws: 0,
            avgScore: 0,
            avgAgainst: 0,
            scoredGames: 0,
            matchups: [],
            missions: [],
            detachments: [],
          },
        ],
  )
  return [...merged, ...added].sort(byWinRate)
}

// ---- Factions against each other ----

/** One faction's results against another this season. */
export interface FactionMatchup {
  factionId: string
  opponentId: string
  wins: number
  losses: number
  games: number
  winRate: number
  /** The average margin, in victory points. */
  avgDiff?: number
  goingFirst: { games: number; winRate: number }
}

export const LOW_MATCHUP_GAMES = 10
export const MIN_GOING_FIRST_GAMES = 10

const rate = (wins: number, games: number) => (games ? wins / games : 0)

export async function fetchFactionMatchups(): Promise<FactionMatchup[]> {
  const page = (from: number, to: number) =>
    backend
      .from('lh_faction_matchups_season')
      .select('faction_id,opponent_id,wins,losses,games,avg_diff,gf_wins,gf_games')
      .order('faction_id')
      .order('opponent_id')
      .range(from, to)
  const rows = await rowsOf(readAllPages(page))
  return rows.map((row) => {
    const matchup = recordOf<FactionMatchup>(row)
    const games = finiteNumber(row.gf_games)
    return {
      ...matchup,
      winRate: rate(matchup.wins, matchup.games),
      goingFirst: { games, winRate: rate(finiteNumber(row.gf_wins), games) },
    }
  })
}

/**
 * The weekends whose tournaments count in the faction matchups: the date of each weekend's last day, the oldest first.
 */
export async function fetchMatchupWeekends(): Promise<string[]> {
  const rows = await rowsOf(backend.from('lh_weekends').select('weekend_end').order('weekend_end').limit(400))
  return rows.map((row) => String(row.weekend_end))
}

const byGames = (a: { games: number }, b: { games: number }) => b.games - a.games

/** The faction's matchups, the most played first. */
export const matchupSpread = (rows: readonly FactionMatchup[], factionId: string): FactionMatchup[] =>
  rows
    .filter((row) => row.factionId === factionId)
    .sort((a, b) => byGames(a, b) || a.opponentId.localeCompare(b.opponentId))

const gamesIn = (rows: readonly { games: number }[]) => rows.reduce((sum, { games }) => sum + games, 0)

/** Ids of the factions, the most played first. */
export const matchupFactions = (rows: readonly FactionMatchup[]): string[] =>
  [...groupBy(rows, ({ factionId }) => factionId)]
    .map(([factionId, its]) => ({ factionId, games: gamesIn(its) }))
    .sort((a, b) => byGames(a, b) || a.factionId.localeCompare(b.factionId))
    .map(({ factionId }) => factionId)

export const matchupGameCount = (rows: readonly FactionMatchup[]): number => gamesIn(rows) / 2

/** Such as "+2.3 VP"; empty if no margin is known. */
export function marginLabel(value: number | undefined): string {
  if (value === undefined || !Number.isFinite(value)) return ''
  const margin = Math.round(value * 10) / 10
  return tr('{vp} VP', { vp: `${margin > 0 ? '+' : ''}${withLocalDecimals(margin.toFixed(1))}` })
}

// ---- Tournaments and their best lists ----

export interface TourneyPlacing {
  /** Identifies the placing within its tournament. */
  slot: number
  ranking: number
  playerName: string
  factionRaw: string
  factionId?: string
  detachments: string[]
  record?: string
  /** How much is known of the list: nothing, only its text, or some or all of its units. */
  parseStatus: 'none' | 'raw' | 'partial' | 'full'
  parseMatched?: number
  parseTotal?: number
}

export interface TourneyEvent {
  id: string
  name: string
  date: string
  rounds?: number
  playerCount?: number
  sourceUrl?: string
  /** The winner first. */
  placings: TourneyPlacing[]
}

const PLACING_COLUMNS =
  'slot,ranking,player_name,faction_raw,faction_id,detachments,record,parse_status,parse_matched,parse_total'

function toPlacing(row: Row): TourneyPlacing {
  const placing = recordOf<TourneyPlacing>(row)
  return {
    ...placing,
    detachments: asTexts(row.detachments) ?? [],
    parseStatus: placing.parseStatus ?? 'none',
  }
}

const DAY_MS = 86_400_000

/** Tournaments of the last `days` days, the newest first. */
export const recentEvents = (days = 30): Promise<EventServiceResult<TourneyEvent[]>> =>
  resultOrError(async () => {
    const since = new Date(Date.now() - days * DAY_MS).toISOString().slice(0, 10)
    const columns = `id,name,event_date,rounds,player_count,source_url,tourney_placings(${PLACING_COLUMNS})`
    const rows = await dataOrThrow<Row[]>(
      backend
        .from('tourney_events')
        .select(columns)
        .gte('event_date', since)
        .order('event_date', { ascending: false })
        .limit(500),
    )
    return rows.map(({ tourney_placings: placings, event_date: date, ...row }) => ({
      ...recordOf<TourneyEvent>(row),
      id: String(row.id),
      date: String(date ?? ''),
      placings: ((placings as Row[] | null) ?? []).map(toPlacing).sort((a, b) => a.ranking - b.ranking),
    }))
  })

const placingArgs = (eventId: string, slot: number) => ({ p_event_id: eventId, p_slot: slot })

/** The army list of a player in a tournament's final ranking, with the units that could be recognised. */
export const placingList = (eventId: string, slot: number): Promise<EventServiceResult<SharedArmy | null>> =>
  resultOrError(async () => {
    const rows = await dataOrThrow<Row | Row[] | null>(
      backend.rpc('tourney_list', placingArgs(eventId, slot)),
    )
    return readSharedArmy([rows].flat()[0]?.list_shared)
  })

/** The list as it was submitted. */
export const placingListRaw = (eventId: string, slot: number): Promise<EventServiceResult<string | null>> =>
  resultOrError(async () => {
    const text = await dataOrThrow(backend.rpc('tourney_list_raw', placingArgs(eventId, slot)))
    return typeof text === 'string' ? text : null
  })
