import { recordOf } from '@/backend/rows'
import { withFields } from '@/basics/fields'
import { asRecord, asText, asTexts, asWholeNumber, finiteNumber, isRecords } from '@/basics/readers'
import { tr } from '@/i18n/tr'
import { type CrusadeSnapshot, readCrusadeSnapshot } from './crusadeSnapshot'
import type { EventKind, EventStatus, PairingMethod } from './kinds'

// The records of organised play as the service stores them. Ids and times are kept as the service's strings.

/**
 * A step of an escalation league: its points limit, and for how many weeks it applies. The last step applies until the
 * end.
 */
export interface EscalationStep {
  points: number
  weeks: number
}

export interface LeagueSettings {
  winPoints: number
  drawPoints: number
  lossPoints: number
  /** By points, or as a ladder by win rate. */
  ranking: 'accumulate' | 'ladder'
  /** Players can't change the lists that they have handed in until the event is over. */
  lockLists?: true
  /** Dates as "YYYY-MM-DD". */
  seasonStart?: string
  seasonEnd?: string
  escalation?: EscalationStep[]
  maxGames?: number
  maxGamesPerOpponent?: number
  /** Games that a player needs for a place in the table. */
  minGames?: number
}

export interface Event {
  id: string
  code: string
  name: string
  kind: EventKind
  status: EventStatus
  /** Missing once the organizer's account has been deleted. */
  organizerId?: string
  pointsLimit: number
  rounds: number
  pairing: PairingMethod
  currentRound: number
  registrationOpen: boolean
  /** No limit if missing or 0. */
  maxPlayers?: number
  cutSize?: number
  startsOn?: string
  location?: string
  city?: string
  lat?: number
  lng?: number
  description?: string
  createdAt: string
  league?: Partial<LeagueSettings>
  campaignPhase?: unknown
  /** Unchecked, as the organizer's client wrote it: read it with `campaignConfig`. */
  campaign?: object
  clubId?: string
  venueId?: string
  private?: true
}

/** A player who takes part in an event, also called an entry. */
export interface EventPlayer {
  id: string
  eventId: string
  /** Null for a guest, and for a player whose account was deleted. */
  userId: string | null
  name: string
  factionId?: string
  detachments: string[]
  armyName?: string
  /** The player is no longer paired; their results stand. */
  dropped: boolean
  teamId?: string
  seat?: number
  alliance?: string
  disposition?: string
  joinedAt?: string
  crusade?: CrusadeSnapshot
}

/** The scores of a game by seat, as one side reported them. */
export interface ScoreReport {
  p1: number
  p2: number
  /** Id of the battle in the reporting player's log, if the game was tracked. */
  battleId?: string
}

/** The scores of a team match, as one side reported them. */
export interface TeamReport {
  t1: number
  t2: number
}

export type SeatResult = 'p1' | 'p2' | 'draw'

interface Contest {
  id: string
  eventId: string
  round: number
  /** Missing for a bye. */
  tableNo?: number
  result?: SeatResult
  status: 'pending' | 'complete'
  roomCode?: string
  /** Both sides have reported, with different results. */
  disputed: boolean
  organizerRuled: boolean
}

/** A game of an event. */
export interface Pairing extends Contest {
  /** Missing for a game that its players logged themselves. */
  stage?: 'swiss' | 'cut'
  layout?: string
  /** Ids of the entries; a bye has no `p2`. */
  p1: string
  p2: string | null
  p1Score?: number
  p2Score?: number
  battleId?: string
  p1Report?: ScoreReport
  p2Report?: ScoreReport
  /** The team match that the game belongs to; `role` is its part in that match. */
  matchId?: string
  role?: 'champion' | 'main' | 'skirmish' | 'refused'
  createdAt?: string
}

export interface TeamMatch extends Contest {
  t1: string
  t2: string | null
  t1Score?: number
  t2Score?: number
  /** Team points: `t1Tp` for the first team, `t2Tp` for the second. */
  t1Tp?: number
  t2Tp?: number
  t1Report?: TeamReport
  t2Report?: TeamReport
}

export interface EventTeam {
  id: string
  eventId: string
  name: string
  /** Id of the captain's entry. */
  captainId?: string
  dropped: boolean
  createdAt: string
}

/** Points that the organizer adds to a league entry, or deducts from it. */
export interface EventAdjustment {
  id: string
  eventId: string
  playerId: string
  points: number
  reason: string
  createdBy?: string
  createdAt: string
}

export interface EventBundle {
  players: EventPlayer[]
  pairings: Pairing[]
  teams: EventTeam[]
  matches: TeamMatch[]
}

export interface EventPage extends EventBundle {
  event: Event
  adjustments?: EventAdjustment[]
}

export interface EventRunner {
  userId: string
  role: 'organizer' | 'co-organizer'
  addedBy?: string
  since?: string
  username?: string
  displayName?: string
}

export interface EventInvite {
  userId: string
  username?: string
  displayName?: string
  createdAt: string
}

// ---- Reading the service's rows ----

// Organizers' and players' own clients write the free-form columns, so these are checked field by field.

const limit = (value: unknown): number | undefined => asWholeNumber(value) || undefined
const score = (value: unknown): number | undefined => (Number.isFinite(value) ? (value as number) : undefined)
const day = (value: unknown): string | undefined =>
  typeof value === 'string' && /^\d{4}-\d{2}-\d{2}/.test(value) ? value : undefined

function readLeague(value: unknown): Partial<LeagueSettings> | undefined {
  const league = asRecord(value)
  if (!league) return undefined
  const steps = isRecords(league.escalation) ? league.escalation.map((step) => asRecord(step)!) : []
  const escalation = steps.map(({ points, weeks }) => ({
    points: finiteNumber(points),
    weeks: finiteNumber(weeks),
  }))
  return withFields({} as Partial<LeagueSettings>, {
    winPoints: score(league.winPoints),
    drawPoints: score(league.drawPoints),
    lossPoints: score(league.lossPoints),
    ranking: league.ranking === 'ladder' ? 'ladder' : undefined,
    lockLists: league.lockLists === true || undefined,
    seasonStart: day(league.seasonStart),
    seasonEnd: day(league.seasonEnd),
    escalation: escalation.length ? escalation : undefined,
    maxGames: limit(league.maxGames),
    maxGamesPerOpponent: limit(league.maxGamesPerOpponent),
    minGames: limit(league.minGames),
  })
}

function readReport<Seat extends string>(
  value: unknown,
  [first, second]: readonly [Seat, Seat],
): Record<Seat, number> | undefined {
  const report = asRecord(value)
  const scores = [score(report?.[first]), score(report?.[second])]
  return scores.includes(undefined)
    ? undefined
    : ({ [first]: scores[0], [second]: scores[1] } as Record<Seat, number>)
}

const SEATS = ['p1', 'p2'] as const

function readScoreReport(value: unknown): ScoreReport | undefined {
  const report = readReport(value, SEATS)
  return report && withFields<ScoreReport>(report, { battleId: asText(asRecord(value)?.battle) })
}

const TEAMS = ['t1', 't2'] as const

type Row = Readonly<Record<string, unknown>>

export function toEvent(row: Row): Event {
  const { private: hidden, ...event } = recordOf<Event>(row)
  return withFields<Event>(event, {
    registrationOpen: row.registration_open !== false,
    league: readLeague(row.league),
    campaign: asRecord(row.campaign),
    private: hidden || undefined,
  })
}

/** Translates "Player", the name that the service gives to people who have deleted their account. */
export const playerName = (name: string): string => (name === 'Player' ? tr('Player') : name)

export function toPlayer(row: Row): EventPlayer {
  const { createdAt, ...player } = recordOf<EventPlayer & { createdAt?: string }>(row)
  const userId = asText(row.user_id) ?? null
  return withFields(player, {
    userId,
    // Don't translate the name of a player with an account: it is stored and sent with their games.
    name: userId === null && player.name ? playerName(player.name) : player.name,
    detachments: asTexts(row.detachments) ?? [],
    joinedAt: createdAt,
    crusade: readCrusadeSnapshot(row.crusade),
  })
}

export const toPairing = (row: Row): Pairing =>
  withFields(recordOf<Pairing>(row), {
    p2: asText(row.p2) ?? null,
    disputed: row.disputed === true,
    organizerRuled: row.organizer_ruled === true,
    p1Report: readScoreReport(row.p1_report),
    p2Report: readScoreReport(row.p2_report),
  })

export const toTeamMatch = (row: Row): TeamMatch =>
  withFields(recordOf<TeamMatch>(row), {
    t2: asText(row.t2) ?? null,
    disputed: row.disputed === true,
    organizerRuled: row.organizer_ruled === true,
    t1Report: readReport(row.t1_report, TEAMS),
    t2Report: readReport(row.t2_report, TEAMS),
  })

export const toTeam = (row: Row): EventTeam => recordOf(row)
export const toAdjustment = (row: Row): EventAdjustment => recordOf(row)
