import { expect, test } from 'vitest'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { holdViewedArmy, holdWatchedArmy, viewedArmy } from './viewedArmies'

const army = (name: string) => ({ name, faction: 'orks' }) as SharedArmy

test('when too many armies are stored, the oldest is dropped, unless it was stored again', () => {
  const [first, second] = ['a', 'b', 'c', 'd', 'e', 'f'].map((id) => holdViewedArmy(id, army(id)))
  holdViewedArmy('a', army('anew'))
  const watched = holdWatchedArmy(army('g'))
  expect(watched).toBe('watch--orks-g')
  expect([first, second, watched, undefined].map((key) => viewedArmy(key)?.name)).toEqual([
    'anew',
    undefined,
    'g',
    undefined,
  ])
})
