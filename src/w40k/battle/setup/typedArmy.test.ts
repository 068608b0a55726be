/*
 * Checks that turning typed fields into an army and back loses nothing, so that a saved army can
 * be opened for editing again.
 */
import { expect, test } from 'vitest'
import { army } from '../testing'
import { armyFromTyped, typedArmyOf } from './typedArmy'

test('an army entered by hand can be edited again, and the name of a list with units is left out', () => {
  // The name is a single space, which counts as no name.
  const blank = { ...typedArmyOf(undefined), faction: 'orks', armyName: ' ' }
  const saved = armyFromTyped(blank, '11e')
  expect(saved).toMatchObject({ name: 'Orks army', units: [] })
  expect('displayName' in saved).toBe(false)
  expect(armyFromTyped(typedArmyOf(saved), '11e')).toEqual(saved)
  expect(typedArmyOf(army('orks', [{ name: 'Boyz' }])).armyName).toBe('')
})
