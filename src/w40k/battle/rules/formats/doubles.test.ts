/*
 * Checks the doubles rules on small invented inputs: how two factions combine, which conflicts a
 * team's lists have, where the other team's armies go, and which game size and turn are shown. The
 * slot test is the only one that feeds one result into the next call, since the routing depends on
 * the slots already filled.
 */
import { expect, test } from 'vitest'
import { army } from '../../testing'
import {
  forceKindOf,
  gameSizeForList,
  gameSizeOnSwitch,
  routeOpposingSeats,
  watchedPosition,
} from './doubles'
import { doublesMusterIssues } from './teamMuster'

test.each([
  [['space-wolves', 'blood-angels'], 'unified'],
  [['space-marines', 'imperial-agents'], 'convenience'],
  [['orks', undefined], 'single'],
  [['orks', 'orks'], 'unified'],
])('%s fight as a %s force', (factions, kind) => {
  expect(forceKindOf(factions)).toBe(kind)
})

test('a team is warned if its lists share an Epic Hero or Enhancement, or have two Warlords or dispositions', () => {
  const heroes = army('orks', [
    {
      name: 'Ghazghkull Thraka',
      unitId: 'ghazghkull-thraka',
      warlord: true,
      enhancementName: 'Follow Me Ladz',
    },
  ])
  const issues = doublesMusterIssues([
    { ...heroes, disposition: 'Reconnaissance' },
    { ...heroes, disposition: 'Take and Hold' },
  ])
  expect(issues.map(({ message }) => message)).toEqual([
    'Both lists include Ghazghkull Thraka. A team takes each Epic Hero once.',
    '2 Warlords are marked. A team has one.',
    'The lists name two Force Dispositions (Reconnaissance, Take and Hold). A team plays one.',
    'Both lists take Follow Me Ladz. A team takes each Enhancement once.',
  ])
  // A missing teammate's list raises nothing, even though the other list has a Warlord and an
  // Enhancement.
  expect(doublesMusterIssues([heroes, undefined])).toEqual([])
})

test('armies of the other team keep their slots, and a new one takes the free slot', () => {
  const [orks, necrons, typed] = ['orks', 'necrons', 'tyranids'].map((faction) => army(faction, []))
  const seat = (id: string, list = orks) => ({ id, team: 'away', army: list! })
  // An army entered by hand before its player joined.
  const first = routeOpposingSeats([undefined, { army: typed! }], [seat('a', typed), seat('b')])
  // "a" matches the typed army in the second slot by its list, which is tried before an empty
  // slot. "b" then takes the empty first slot.
  expect(first.map((slot) => slot?.seatId)).toEqual(['b', 'a'])
  // "b" withdrew its army, so that its slot is free for another seat.
  const next = routeOpposingSeats(first, [{ id: 'b', team: 'away' }, seat('a', typed), seat('c', necrons)])
  expect(next.map((slot) => slot?.seatId)).toEqual(['c', 'a'])
})

test('switching to doubles changes a game size taken from the list, but not one set by hand', () => {
  expect([gameSizeForList(undefined, false), gameSizeForList(2000, true)]).toEqual([2000, 4000])
  // 4000 is exactly double the list's 2000, so it counts as taken from the list and falls back to
  // 2000. 3000 is not, so it stays.
  expect([gameSizeOnSwitch(4000, 2000, false), gameSizeOnSwitch(3000, 2000, false)]).toEqual([2000, 3000])
})

test('a spectator sees from their own team’s side whose turn it is, even if the other team’s phone reports it', () => {
  // Sides are as the other team's phone sees them, so its "opponent" is the spectator's team.
  const theirs = { round: 2, phase: 'fight', activeTurn: 'opponent', firstTurn: 'me' } as const
  expect(watchedPosition(undefined, theirs)).toEqual({
    round: 2,
    phase: 'fight',
    ourTurn: true,
    firstTurnOurs: false,
  })
})
