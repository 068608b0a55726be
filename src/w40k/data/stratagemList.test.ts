/*
 * Runs the list order and the phase tags on the real core stratagems, and resolves chosen
 * detachments against a stub faction.
 */
import { expect, test } from 'vitest'
import { sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { CORE_STRATAGEMS } from './coreStratagems'
import { resolveDetachments } from './detachments'
import { inStratagemOrder, stratagemPhaseTag } from './stratagemList'

/**
 * The `!` only silences the type check: a misspelt name yields undefined and fails later, when its
 * fields are read.
 */
const named = (name: string) => CORE_STRATAGEMS.find((strat) => strat.name === name)!
/**
 * The names are passed in an order that matches neither expected result, so an unsorted list can't
 * pass.
 */
const namesIn = (order: 'turn' | 'phase') =>
  inStratagemOrder(
    ['Rapid Ingress', 'Epic Challenge', 'Fire Overwatch', 'Crushing Impact', 'Insane Bravery'].map(named),
    order,
  ).map(({ name }) => name)

test('stratagems are sorted by turn or by phase, and by name if those are the same', () => {
  expect(namesIn('turn')).toEqual([
    'Insane Bravery',
    'Crushing Impact',
    'Epic Challenge',
    'Fire Overwatch',
    'Rapid Ingress',
  ])
  // Fire Overwatch and Rapid Ingress now come before Crushing Impact, because the phase outweighs
  // the turn.
  expect(namesIn('phase')).toEqual([
    'Insane Bravery',
    'Fire Overwatch',
    'Rapid Ingress',
    'Crushing Impact',
    'Epic Challenge',
  ])
})

test.each([
  ['Any phase, just after a roll.', 'Any phase'],
  ["Your opponent's Shooting phase or the Fight phase.", 'Shoot / Fight'],
  ['When a unit is destroyed.', undefined],
])('the phase tag of a stratagem is read from its timing: "%s"', (when, tag) => {
  // Only `when` is replaced, so the tag has to come from the text.
  expect(stratagemPhaseTag({ ...named('Epic Challenge'), when })).toBe(tag)
})

test('a chosen detachment is found despite another spelling; an unknown one keeps its name', () => {
  const rules = [{ name: 'Waaagh!', description: 'Shout.' }]
  const orks = stubFaction('orks', {
    units: [sheet('Boyz')],
    detachments: [{ name: "Da 'Big' Hunt", rules }],
  })
  // Case, quotes and the doubled space are ignored, and the faction's own spelling is returned.
  expect(resolveDetachments(orks, ['DA BIG  HUNT', 'Gone'])).toEqual([
    { name: "Da 'Big' Hunt", rules, stratagems: [] },
    { name: 'Gone', rules: [], stratagems: [] },
  ])
})
