import { withFields } from '@/basics/fields'
import { DEFAULT_POINTS_LIMIT } from '@/basics/pointsLimit'
import type { Venue } from '@/community/records'
import { type EventKind, type PairingMethod, pairingForKind, pointsLimitForKind } from '@/events/kinds'
import { escalationProblem } from '@/events/league'
import type { Event, LeagueSettings } from '@/events/records'
import type { EventPatch, NewEvent } from '@/events/service/organizing'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'

export interface EscalationStepForm {
  points: string
  weeks: string
}

/** The values of an event's form. Numbers are kept as typed text, empty if there is none. */
export interface EventForm {
  name: string
  kind: EventKind
  pairing: PairingMethod
  pointsLimit: number
  rounds: string
  startsOn?: string
  location: string
  city: string
  venue?: Venue
  /** Typed without choosing a venue; becomes part of the event's place. */
  venueName: string
  clubId?: string
  description: string
  maxPlayers: string
  registrationOpen: boolean
  isPrivate: boolean
  lockLists: boolean
  ladder: boolean
  seasonStart?: string
  seasonEnd?: string
  steps: EscalationStepForm[]
  maxGames: string
  maxGamesPerOpponent: string
  minGames: string
  /** League settings of a stored event, kept because the form has no field for some of them. */
  league?: Event['league']
}

export const NEW_EVENT_FORM: EventForm = {
  name: '',
  kind: 'tournament',
  pairing: 'swiss',
  pointsLimit: DEFAULT_POINTS_LIMIT,
  rounds: '3',
  location: '',
  city: '',
  venueName: '',
  description: '',
  maxPlayers: '',
  registrationOpen: true,
  isPrivate: false,
  lockLists: false,
  ladder: false,
  steps: [],
  maxGames: '',
  maxGamesPerOpponent: '',
  minGames: '',
}

export const withEventKind = (form: EventForm, kind: EventKind): EventForm => ({
  ...form,
  kind,
  pairing: pairingForKind(kind),
  pointsLimit:
    pointsLimitForKind(kind) ?? (pointsLimitForKind(form.kind) ? DEFAULT_POINTS_LIMIT : form.pointsLimit),
})

const number = (text: string): number | undefined => Number.parseInt(text, 10) || undefined
const text = (typed: string): string | undefined => typed.trim() || undefined

function leagueOf(form: EventForm): Partial<LeagueSettings> | undefined {
  const lockLists = form.lockLists || undefined
  const escalation = form.steps.map((step) => ({
    points: number(step.points) ?? 0,
    weeks: number(step.weeks) ?? 0,
  }))
  const league = withFields<Partial<LeagueSettings>>(
    form.league ?? {},
    form.kind === 'league'
      ? {
          lockLists,
          ranking: form.ladder ? 'ladder' : undefined,
          seasonStart: form.seasonStart,
          seasonEnd: form.seasonEnd,
          escalation: escalation.length ? escalation : undefined,
          maxGames: number(form.maxGames),
          maxGamesPerOpponent: number(form.maxGamesPerOpponent),
          minGames: number(form.minGames),
        }
      : { lockLists },
  )
  return Object.keys(league).length ? league : undefined
}

/** Why the event can't be saved yet; undefined if it can. */
export function formProblem(form: EventForm): string | undefined {
  if (!form.name.trim()) return tr('Give the event a name.')
  const league = leagueOf(form)
  if (league?.seasonStart && league.seasonEnd && league.seasonEnd < league.seasonStart)
    return tr('The season ends before it begins.')
  const problem = league && escalationProblem(league)
  if (problem === 'start') return tr('A game size that changes by week needs a season start date.')
  return problem ? tr('A step has 100 to 5000 points and lasts 1 to 52 weeks.') : undefined
}

const LONGEST_PLACE = 200

const placeOf = ({ venueName, location }: EventForm): string | undefined =>
  text(cutText([venueName.trim(), location.trim()].filter(Boolean).join(', '), LONGEST_PLACE))

export function newEventOf(form: EventForm): NewEvent {
  const { venue } = form
  // Everybody can read an event's position, so don't copy the position of a private venue.
  const pin = venue?.visibility === 'public' ? venue : undefined
  const league = leagueOf(form)
  return withFields<NewEvent>({
    name: form.name.trim(),
    kind: form.kind,
    pairing: form.pairing,
    pointsLimit: form.pointsLimit,
    // Only Swiss events have a fixed number of rounds.
    rounds: (form.pairing === 'swiss' && number(form.rounds)) || 0,
    registrationOpen: form.registrationOpen,
    maxPlayers: number(form.maxPlayers),
    // A league without a start day starts with its season.
    startsOn: form.startsOn ?? league?.seasonStart,
    location: placeOf(form) ?? venue?.name,
    city: text(form.city) ?? venue?.city,
    lat: pin?.lat,
    lng: pin?.lng,
    description: text(form.description),
    league,
    clubId: form.clubId,
    venueId: venue?.id,
    private: form.isPrivate || undefined,
  })
}

const typed = (value: number | undefined): string => (value ? String(value) : '')

/** Fills the form with an existing event. */
export function eventFormOf(event: Event, venue?: Venue): EventForm {
  const { league, location = '', city = '' } = event
  return withFields<EventForm>({
    name: event.name,
    kind: event.kind,
    pairing: event.pairing,
    pointsLimit: event.pointsLimit,
    rounds: typed(event.rounds),
    // Leave the start day empty if it is the season's, so that it moves with the season.
    startsOn: event.startsOn === league?.seasonStart ? undefined : event.startsOn,
    // Leave place and city empty if they are the venue's, so that they change with the venue.
    location: location === venue?.name ? '' : location,
    city: city === venue?.city ? '' : city,
    venue,
    venueName: '',
    clubId: event.clubId,
    description: event.description ?? '',
    maxPlayers: typed(event.maxPlayers),
    registrationOpen: event.registrationOpen,
    isPrivate: event.private === true,
    lockLists: league?.lockLists === true,
    ladder: league?.ranking === 'ladder',
    seasonStart: league?.seasonStart,
    seasonEnd: league?.seasonEnd,
    steps: (league?.escalation ?? []).map(({ points, weeks }) => ({
      points: typed(points),
      weeks: typed(weeks),
    })),
    maxGames: typed(league?.maxGames),
    maxGamesPerOpponent: typed(league?.maxGamesPerOpponent),
    minGames: typed(league?.minGames),
    league,
  })
}

/** The organizer's changes. Other fields aren't sent, since somebody else may have changed them in the meantime. */
export function eventPatchOf({ startsOn }: Event, before: EventForm, form: EventForm): EventPatch {
  // Compare with the stored start day. Leagues from an earlier version have none, and get the first day of their
  // season.
  const [old, now] = [{ ...newEventOf(before), startsOn }, newEventOf(form)]
  const fields = Object.keys({ ...old, ...now }) as (keyof EventPatch & keyof NewEvent)[]
  const changed = fields.filter((field) => JSON.stringify(old[field]) !== JSON.stringify(now[field]))
  return Object.fromEntries(changed.map((field) => [field, now[field] ?? null]))
}
