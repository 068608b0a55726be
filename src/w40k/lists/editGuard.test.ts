/*
 * Checks how event registrations hold and release lists, and which edits a Combat Patrol list
 * refuses. The first group passes lists and registrations through applySubmissions, often twice,
 * so that the second pass starts from lists that are already held. The last test compares a patrol
 * with edited copies of it through editRefusalReason.
 */
import { describe, expect, test } from 'vitest'
import type { Registration } from '@/events/registrations'
import { editRefusalReason } from './editGuard'
import { patrolRosterTx } from './formats/patrolLists'
import { patrolsFor } from './formats/patrols'
import type { Roster } from './records'
import { applySubmissions } from './submittedLists'
import { list } from './testing'
import { addUnitTx, setWarlordTx, updateUnitTx } from './transactions'

const time = '2026-03-01T10:00:00.000Z'
/**
 * The spaces around the name are deliberate: registrations say 'Horde', so a match has to ignore
 * them.
 */
const named = (id: string, more: Partial<Roster> = {}) => list([], { id, name: ' Horde ', ...more })
const entryOf = (eventId: string, more: Partial<Registration> = {}): Registration => ({
  eventId,
  event: `Event ${eventId}`,
  locked: true,
  armyName: 'Horde',
  factionId: 'orks',
  ...more,
})
/**
 * Maps each list's id to the events that hold it; a list that isn't held gets an empty array.
 */
const heldBy = (rosters: Roster[]) =>
  Object.fromEntries(rosters.map(({ id, submittedTo = [] }) => [id, submittedTo.map((held) => held.eventId)]))

describe('lists held by events', () => {
  test.each<[string, Partial<Roster>, Partial<Roster>]>([
    [
      'it is unlocked if the player hadn’t locked it',
      {},
      { locked: undefined, lockedBySubmission: undefined },
    ],
    [
      'it stays locked if the player had locked it',
      { locked: true },
      { locked: true, lockedBySubmission: undefined },
    ],
  ])('when an event releases a list, %s', (_, before, after) => {
    const held = applySubmissions([named('a', before)], [entryOf('1')], { time })
    // Being held counts as an update but not as an edit, so editedAt keeps its earlier date.
    expect(held[0]).toMatchObject({ locked: true, updatedAt: time, editedAt: '2026-01-01T00:00:00.000Z' })
    // Without any registration left, the event releases the list.
    const [left] = applySubmissions(held, [], { time })
    expect({ locked: left?.locked, lockedBySubmission: left?.lockedBySubmission }).toEqual(after)
    expect(left).not.toHaveProperty('submittedTo')
  })

  test('of two lists with the same name, a registration holds the one edited last, and keeps it when the other is edited', () => {
    const older = named('old')
    const newer = named('new', { updatedAt: '2026-02-01T00:00:00.000Z' })
    const other = named('other faction', { factionId: 'necrons', updatedAt: time })
    const held = applySubmissions([older, newer, other], [entryOf('1')], { time })
    expect(heldBy(held)).toEqual({ old: [], new: ['1'], 'other faction': [] })
    // As a string, '2027' sorts after every date used here, so the old list is now the newer one.
    // The registration must still keep its first choice, and toBe expects the very same array back
    // when nothing changes.
    const edited = held.map((roster) => (roster.id === 'old' ? { ...roster, updatedAt: '2027' } : roster))
    expect(applySubmissions(edited, [entryOf('1')], { time })).toBe(edited)
  })

  test('updating the registrations of one event leaves lists held by other events alone', () => {
    const held = applySubmissions([named('a')], [entryOf('1'), entryOf('2')], { time })
    // With `events` given, the missing registration of event 2 doesn't count as a release.
    expect(heldBy(applySubmissions(held, [], { time, events: ['1'] }))).toEqual({ a: ['2'] })
  })
})

test('the units of a Combat Patrol list can’t be changed, but can get nicknames and another Warlord', () => {
  const [box] = patrolsFor('11e')
  let uid = 0
  const patrol = patrolRosterTx(list(), box!, () => `u${uid++}`)
  const [first, second] = patrol.units
  const outcomes = [
    addUnitTx(patrol, { unitId: 'boyz', name: 'Boyz', tierIndex: 0, points: 80 }, 'new'),
    updateUnitTx(patrol, first!.uid, { tierIndex: 1 }),
    updateUnitTx(patrol, first!.uid, { nickname: 'Grim' }),
    setWarlordTx(patrol, second!.uid),
  ].map((after) => editRefusalReason(patrol, after))
  expect(outcomes).toEqual(['patrol', 'patrol', undefined, undefined])
})
