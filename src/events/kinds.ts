import { trk } from '@/i18n/tr'

/** The kinds of events, in the order in which they are offered; shown with `tr`. */
export const EVENT_KIND_LABEL = {
  tournament: trk('Tournament'),
  league: trk('League'),
  crusade: trk('Crusade'),
  narrative: trk('Narrative'),
  doubles: trk('Doubles'),
  teams: trk('Teams'),
  dominatus: trk('Dominatus'),
  'combat-patrol': trk('Combat Patrol'),
  'boarding-actions': trk('Boarding Actions'),
} as const

export type EventKind = keyof typeof EVENT_KIND_LABEL

export const EVENT_STATUS_LABEL = {
  setup: trk('Registration'),
  active: trk('In Progress'),
  complete: trk('Complete'),
  cancelled: trk('Cancelled'),
} as const

export type EventStatus = keyof typeof EVENT_STATUS_LABEL

/** How entries are paired. In an "open" event the players log their games; rounds of the organizer are optional. */
export type PairingMethod = 'swiss' | 'open' | 'elimination'

export const teamFormatFor = (kind: EventKind): 'doubles' | 'teams' | 'none' =>
  kind === 'doubles' || kind === 'teams' ? kind : 'none'

const PAIRED: ReadonlySet<EventKind> = new Set(['tournament', 'doubles', 'teams', 'dominatus'])

export const pairingForKind = (kind: EventKind): PairingMethod => (PAIRED.has(kind) ? 'swiss' : 'open')

/** A league is made of the games that its players log, and teams meet in rounds. */
export const choosesPairing = (kind: EventKind): boolean =>
  kind !== 'league' && teamFormatFor(kind) === 'none'

/** The organizer and the co-organizers together. */
export const EVENT_RUNNER_CAP = 5

interface Bounds {
  from: number
  to: number
}
export const ESCALATION_POINTS: Bounds = { from: 100, to: 5000 }
export const ESCALATION_WEEKS: Bounds = { from: 1, to: 52 }
export const ADJUSTMENT_POINTS: Bounds = { from: -100, to: 100 }
export const ADJUSTMENT_REASON: Bounds = { from: 3, to: 140 }
