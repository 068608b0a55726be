import { expect, test } from 'vitest'
import { army } from '../testing'
import { armyFromTyped, typedArmyOf } from './typedArmy'

test('a typed army comes back into its fields; of a whole list only the player and what it plays do', () => {
  const blank = { ...typedArmyOf(undefined), faction: 'orks', armyName: ' ' }
  const saved = armyFromTyped(blank, '11e')
  expect(saved).toMatchObject({ name: 'Orks army', units: [] })
  expect('displayName' in saved).toBe(false)
  expect(armyFromTyped(typedArmyOf(saved), '11e')).toEqual(saved)
  expect(typedArmyOf(army('orks', [{ name: 'Boyz' }])).armyName).toBe('')
})
