import { trk } from '@/i18n/tr'

/** How entries are paired. In an "open" event the players log their games; rounds of the organizer are optional. */
export type PairingMethod = 'swiss' | 'open' | 'elimination'

interface EventKindDetails {
  /** English; shown through `tr`. */
  label: string
  /** The default; the organizer may choose another. */
  pairing: PairingMethod
  teams: 'doubles' | 'teams' | 'none'
  /** Points limit, if it is the same for all events of this kind. */
  points?: number
  /** Listed among a player's campaigns. */
  campaign?: true
  /** The statistics offer this kind even before its first game. */
  common?: true
}

/** Kinds of events, in the order in which they are offered. The database has its own list of kinds. */
const KINDS = {
  tournament: { label: trk('Tournament'), pairing: 'swiss', teams: 'none', common: true },
  league: { label: trk('League'), pairing: 'open', teams: 'none', common: true },
  crusade: { label: trk('Crusade'), pairing: 'open', teams: 'none', campaign: true, common: true },
  narrative: { label: trk('Narrative'), pairing: 'open', teams: 'none', campaign: true },
  doubles: { label: trk('Doubles'), pairing: 'swiss', teams: 'doubles' },
  teams: { label: trk('Teams'), pairing: 'swiss', teams: 'teams' },
  dominatus: { label: trk('Dominatus'), pairing: 'swiss', teams: 'none', campaign: true },
  'combat-patrol': { label: trk('Combat Patrol'), pairing: 'open', teams: 'none', points: 500 },
  'boarding-actions': { label: trk('Boarding Actions'), pairing: 'open', teams: 'none' },
} as const satisfies Record<string, EventKindDetails>

export type EventKind = keyof typeof KINDS

const BY_NAME: ReadonlyMap<string, EventKindDetails> = new Map(Object.entries(KINDS))

/** Undefined for a kind that only a newer service knows. */
export const eventKindDetails = (name: string): EventKindDetails | undefined => BY_NAME.get(name)

export const EVENT_KIND_LABEL = Object.fromEntries(
  Object.entries(KINDS).map(([kind, { label }]) => [kind, label]),
) as Readonly<Record<EventKind, string>>

export const EVENT_STATUS_LABEL = {
  setup: trk('Registration'),
  active: trk('In Progress'),
  complete: trk('Complete'),
  cancelled: trk('Cancelled'),
} as const

export type EventStatus = keyof typeof EVENT_STATUS_LABEL

export const teamFormatFor = (kind: EventKind): EventKindDetails['teams'] => KINDS[kind].teams

export const pairingForKind = (kind: EventKind): PairingMethod => KINDS[kind].pairing

export const pointsLimitForKind = (kind: EventKind): number | undefined => BY_NAME.get(kind)?.points

/**
 * Whether the organizer can choose how players are paired. Not in leagues, where players log their own games, nor in
 * team events, which are always paired in rounds.
 */
export const hasPairingChoice = (kind: EventKind): boolean =>
  kind !== 'league' && teamFormatFor(kind) === 'none'

/** Maximum number of people who run an event: the organizer and the co-organizers. */
export const EVENT_RUNNER_CAP = 5

/** Maximum number of open invitations to players whom the inviter doesn't know. */
export const EVENT_INVITE_CAP = 100

interface Bounds {
  from: number
  to: number
}
export const ESCALATION_POINTS: Bounds = { from: 100, to: 5000 }
export const ESCALATION_WEEKS: Bounds = { from: 1, to: 52 }
export const ADJUSTMENT_POINTS: Bounds = { from: -100, to: 100 }
export const ADJUSTMENT_REASON: Bounds = { from: 3, to: 140 }
