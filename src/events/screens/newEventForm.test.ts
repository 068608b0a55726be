/*
 * Turns filled-in forms into the records for new events, and checks which problem the form
 * reports.
 */
import { expect, test } from 'vitest'
import { formProblem, NEW_EVENT, newEventOf, withKind } from './newEventForm'

test('a new event has what was chosen, and nothing where nothing was', () => {
  expect(newEventOf({ ...NEW_EVENT, name: ' GT ' })).toEqual({
    name: 'GT',
    kind: 'tournament',
    pairing: 'swiss',
    pointsLimit: 2000,
    rounds: 3,
    registrationOpen: true,
  })
  // The points are typed as text and the weeks left empty; they come out below as the numbers 500
  // and 0.
  const league = { ...withKind(NEW_EVENT, 'league'), name: 'L', steps: [{ points: '500', weeks: '' }] }
  expect(league.pairing).toBe('open')
  // A league gets 0 rounds, while the tournament above gets 3.
  expect(newEventOf(league).rounds).toBe(0)
  expect(formProblem(league)).toMatch('season starts')
  const dated = { ...league, seasonStart: '2027-01-01', lockLists: true }
  expect(formProblem(dated)).toBeUndefined()
  expect(newEventOf(dated).league).toEqual({
    lockLists: true,
    seasonStart: '2027-01-01',
    escalation: [{ points: 500, weeks: 0 }],
  })
  expect(formProblem(NEW_EVENT)).toBe('Give the event a name.')
})
