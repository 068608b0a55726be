/*
 * Checks that unit ids stay stable and that losses for saved forces are reported; the first test
 * depends on the stored `ids.txt`, the second on small packs made in place.
 */
import { expect, test } from 'vitest'
import type { HH3Data } from '@/hh3/data/records'
import { missingUnitIds, renamedModels, unitIds } from './ids.ts'

test('a unit that has been recreated in the sources keeps its id, and a unit missing there is reported', () => {
  const praetor = {
    list: 'legiones-astartes',
    node: { id: 'made-anew', name: 'Praetor' },
    links: [],
  } as const
  const ids = unitIds([{ ...praetor, links: [] }])
  // An unknown source id falls back to the slug of its name, and stored ids of units outside the
  // entries don't count as taken.
  expect(ids.get('made-anew')).toBe('praetor')
  const factions = [
    { units: [...new Set(ids.values())].filter((id) => id !== 'rhino').map((id) => ({ id })) },
  ]
  expect(missingUnitIds(ids, { factions } as unknown as HH3Data)).toEqual([
    expect.stringContaining('the unit "rhino" is gone'),
  ])
})

// A report needs both a lost name and a new one; the last two rows have just one of these.
test.each([
  [
    'Legionary',
    ['Sergeant', 'Breacher'],
    [expect.stringContaining('saved forces hold "Legionary", now "Breacher"')],
  ],
  ['Dark Emmissary', ['Sergeant', 'Dark Emissary'], []],
  ['Legionary', ['Sergeant'], []],
  ['Legionary', ['Sergeant', 'Legionary', 'Vexilla Bearer'], []],
])('a renamed model is reported unless saved forces are updated: %s, now %j', (before, now, reported) => {
  const pack = (models: string[]) =>
    ({
      factions: [{ id: 'list', units: [{ id: 'squad', models: models.map((name) => ({ name })) }] }],
    }) as unknown as HH3Data
  expect(renamedModels(pack(['Sergeant', before]), pack(now))).toEqual(reported)
})
