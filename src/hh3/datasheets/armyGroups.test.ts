/*
 * Checks how one small faction's units are grouped, ordered and searched.
 */
import { expect, test } from 'vitest'
import { unit } from '../testing/records'
import { armyGroups } from './armyGroups'

const FACTION = {
  id: 'a',
  name: 'A',
  units: [
    unit('Titan', 'Warlord'),
    unit('Angron', 'Primarch'),
    unit('Walker', 'War-engine'),
    unit('Rhino', 'Transport'),
    unit('Tactical Squad', 'Prime Troops'),
    unit('Breacher Squad', ['Line', 'Troops']),
  ],
}

/**
 * Roles without a rank come last, in alphabetical order: "Primarch" precedes "Prime Troops", as
 * "a" sorts before "e" at the fifth letter.
 */
const LAST = ['Primarch: Angron', 'Prime Troops: Tactical Squad']

// A blank query gives the whole list. "troops" finds nothing, since role names aren't searched.
test.each([
  [' ', ['Troops: Breacher Squad', 'War-engine: Walker', 'Transport: Rhino', 'Warlord: Titan', ...LAST]],
  ['squad', ['Troops: Breacher Squad', 'Prime Troops: Tactical Squad']],
  ['troops', []],
])('searching an army list for "%s" finds units by name, grouped by role', (query, expected) => {
  const groups = armyGroups(FACTION, query)
  expect(groups.flatMap(({ role, units }) => units.map(({ name }) => `${role}: ${name}`))).toEqual(expected)
})
