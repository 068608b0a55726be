import { expect, test } from 'vitest'
import { army } from '../testing'
import { armyFromManualEntry, manualEntryOf } from './manualArmyEntry'

test('the form for armies entered by hand restores what was saved, but leaves the army name empty for an army with units', () => {
  const blank = { ...manualEntryOf(undefined), faction: 'orks', armyName: ' ' }
  const saved = armyFromManualEntry(blank, '11e')
  expect(saved).toMatchObject({ name: 'Orks army', units: [] })
  expect('displayName' in saved).toBe(false)
  expect(armyFromManualEntry(manualEntryOf(saved), '11e')).toEqual(saved)
  expect(manualEntryOf(army('orks', [{ name: 'Boyz' }])).armyName).toBe('')
})
