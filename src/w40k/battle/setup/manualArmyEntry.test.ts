import { expect, test } from 'vitest'
import { army } from '../testing'
import { armyFromManualEntry, manualEntryOf } from './manualArmyEntry'

test('an army entered by hand can be edited again, but the form leaves out the name of a list with units', () => {
  const blank = { ...manualEntryOf(undefined), faction: 'orks', armyName: ' ' }
  const saved = armyFromManualEntry(blank, '11e')
  expect(saved).toMatchObject({ name: 'Orks army', units: [] })
  expect('displayName' in saved).toBe(false)
  expect(armyFromManualEntry(manualEntryOf(saved), '11e')).toEqual(saved)
  expect(manualEntryOf(army('orks', [{ name: 'Boyz' }])).armyName).toBe('')
})
