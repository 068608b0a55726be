/*
 * Checks how the event form turns into a new event, a patch or a message about what is missing.
 * Most tests start from `NEW_EVENT_FORM` and change a few fields. Those about editing build a
 * stored event with `toEvent`, fill a form from it, and compare that form with a changed copy.
 */
import { expect, test } from 'vitest'
import { toEvent } from '@/events/records'
import {
  eventFormOf,
  eventPatchOf,
  formProblem,
  NEW_EVENT_FORM,
  newEventOf,
  withEventKind,
} from './eventForm'

test('a new event has only the fields that were filled in', () => {
  expect(newEventOf({ ...NEW_EVENT_FORM, name: ' GT ' })).toEqual({
    name: 'GT',
    kind: 'tournament',
    pairing: 'swiss',
    pointsLimit: 2000,
    rounds: 3,
    registrationOpen: true,
  })
  // The blank weeks become 0, and the typed '500' becomes the number 500.
  const league = {
    ...withEventKind(NEW_EVENT_FORM, 'league'),
    name: 'L',
    steps: [{ points: '500', weeks: '' }],
  }
  expect(league.pairing).toBe('open')
  // The form still holds '3' rounds from the defaults, but they count only for Swiss pairing.
  expect(newEventOf(league).rounds).toBe(0)
  expect(formProblem(league)).toMatch('season start date')
  const dated = { ...league, seasonStart: '2027-01-01', lockLists: true }
  expect(formProblem(dated)).toBeUndefined()
  expect(newEventOf(dated).league).toEqual({
    lockLists: true,
    seasonStart: '2027-01-01',
    escalation: [{ points: 500, weeks: 0 }],
  })
  expect(formProblem(NEW_EVENT_FORM)).toBe('Give the event a name.')
})

test('a league without a start day of its own starts with its season, even after the season is moved', () => {
  const league = { ...withEventKind(NEW_EVENT_FORM, 'league'), name: 'L', seasonStart: '2027-01-01' }
  expect(newEventOf(league).startsOn).toBe('2027-01-01')
  // A start day that was typed wins over the season's, even if it is earlier.
  expect(newEventOf({ ...league, startsOn: '2026-12-30' }).startsOn).toBe('2026-12-30')
  const stored = {
    id: 'e',
    name: 'L',
    kind: 'league',
    starts_on: '2027-01-01',
    league: { seasonStart: '2027-01-01' },
  }
  const event = toEvent(stored)
  const before = eventFormOf(event)
  // The stored start day equals the season's, so the form leaves it empty. Moving the season by a
  // week therefore changes both fields.
  expect(eventPatchOf(event, before, { ...before, seasonStart: '2027-01-08' })).toEqual({
    startsOn: '2027-01-08',
    league: { seasonStart: '2027-01-08' },
  })
  // `before` would itself yield 2027-01-01 as the start. The patch contains the day only because
  // it is compared with the stored event, which has none.
  const older = toEvent({ ...stored, starts_on: null })
  expect(eventPatchOf(older, before, { ...before, startsOn: '2027-01-01' })).toEqual({
    startsOn: '2027-01-01',
  })
})

test('a Combat Patrol event has a fixed size, which isn’t kept when another kind is chosen', () => {
  const patrols = withEventKind({ ...NEW_EVENT_FORM, pointsLimit: 1000 }, 'combat-patrol')
  expect(patrols.pointsLimit).toBe(500)
  // 500 belonged to the previous kind, so the default of 2000 replaces it. The 1000 below was a
  // free choice and stays.
  expect(withEventKind(patrols, 'league').pointsLimit).toBe(2000)
  expect(withEventKind({ ...NEW_EVENT_FORM, pointsLimit: 1000 }, 'league').pointsLimit).toBe(1000)
})

test('an event doesn’t reveal the position of a private venue', () => {
  const hall = { id: 'v', name: 'Hall', kind: 'hall', createdAt: '', lat: 48.4, lng: 10 } as const
  const at = (visibility: 'public' | 'private') =>
    newEventOf({ ...NEW_EVENT_FORM, venue: { ...hall, visibility } })
  expect(at('public')).toMatchObject({ lat: 48.4, lng: 10 })
  expect(at('private')).not.toHaveProperty('lat')
})

// The first row shows that an empty location adds no trailing comma.
test.each([
  ['Iron Gauntlet', '', 'Iron Gauntlet'],
  ['Iron Gauntlet', 'Hall 2', 'Iron Gauntlet, Hall 2'],
])(
  'a venue that was typed but not chosen becomes the event’s place: %s, %s',
  (venueName, location, place) => {
    expect(newEventOf({ ...NEW_EVENT_FORM, venueName, location }).location).toBe(place)
  },
)

test('editing an event sends only the changes, and keeps league settings that no field shows', () => {
  // `winPoints` has no field in the form, so it survives only through the form's copy of the
  // league settings.
  const league = { winPoints: 5, escalation: [{ points: 500, weeks: 0 }], seasonStart: '2027-01-01' }
  const venue = {
    id: 'v',
    name: 'Hall',
    city: 'Ulm',
    kind: 'hall',
    visibility: 'public',
    createdAt: '',
  } as const
  // Location and city match the venue's, so the form leaves them empty. That is why removing the
  // venue below clears them too.
  const event = toEvent({
    ...{ id: 'e', name: 'L', kind: 'league', pairing: 'open', points_limit: 1000, rounds: 0, max_players: 8 },
    ...{ venue_id: 'v', location: 'Hall', city: 'Ulm', description: 'Bring dice.' },
    ...{ league, starts_on: '2027-01-01' },
  })
  const before = eventFormOf(event, venue)
  expect(eventPatchOf(event, before, before)).toEqual({})
  const after = { ...before, name: 'M ', maxPlayers: '', venue: undefined, maxGames: '3' }
  // Null clears a stored field. League settings are sent as a whole, even if only `maxGames`
  // changed.
  expect(eventPatchOf(event, before, after)).toEqual({
    ...{ name: 'M', maxPlayers: null, venueId: null, location: null, city: null },
    league: { ...league, maxGames: 3 },
  })
})
