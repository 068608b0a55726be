import { expect, test } from 'vitest'
import type { HH3Data } from '@/hh3/data/records'
import { missingUnitIds, unitIds } from './ids.ts'

test('a unit that has been recreated in the sources keeps its id, and a unit missing there is reported', () => {
  const praetor = {
    list: 'legiones-astartes',
    node: { id: 'made-anew', name: 'Praetor' },
    links: [],
  } as const
  const ids = unitIds([{ ...praetor, links: [] }])
  expect(ids.get('made-anew')).toBe('praetor')
  const factions = [
    { units: [...new Set(ids.values())].filter((id) => id !== 'rhino').map((id) => ({ id })) },
  ]
  expect(missingUnitIds(ids, { factions } as unknown as HH3Data)).toEqual([
    expect.stringContaining('the unit "rhino" is gone'),
  ])
})
