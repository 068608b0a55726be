/*
 * Checks which models can have a name, how changing one name affects the stored ones, and how the
 * line of names is put together. The tests share one stubbed faction and a list with a unit of
 * several models, a single model, a unit stubbed without a composition, and a unit that the
 * faction doesn't have.
 */
import { expect, test } from 'vitest'
import { unit as composition, model } from '@/w40k/data/testing'
import type { RosterUnit } from '@/w40k/lists/records'
import { army, sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { modelNamesLine, modelSlots, slotLabel, withModelName } from './modelNames'

stubFaction('space-marines', {
  units: [
    sheet('Squad', [], {
      composition: composition(
        [model('Sergeant', [], { min: 1, max: 1 }), model('Brother', [], { fill: true })],
        { modelMigrations: [{ from: 'Boltgun', to: 'Brother' }] },
      ),
    }),
    sheet('Captain', [], {
      pricing: [{ models: 1, points: 80 }],
      composition: composition([model('Captain')], { singleModel: true }),
    }),
    sheet('Plain'),
  ],
})

const list = army(['Squad', 'Captain', 'Plain', 'Gone'])
const labels = (uid: string) =>
  modelSlots(list, list.units.find((unit) => unit.uid === uid) as RosterUnit).map(slotLabel)

test('models can be named only in a unit of several models', () => {
  // The only Sergeant gets no number, since slotLabel counts only types with more than one model.
  expect(labels('Squad')).toEqual(['Sergeant', 'Brother 1', 'Brother 2', 'Brother 3', 'Brother 4'])
  expect(['Captain', 'Plain', 'Gone'].map(labels)).toEqual([[], [], []])
})

const at = (index: number) => ({ model: 'Brother', index })

test.each<[string, RosterUnit['modelNames'], RosterUnit['modelNames']]>([
  [
    'a later model keeps its place',
    withModelName(undefined, at(2), ' Titus '),
    { Brother: ['', '', 'Titus'] },
  ],
  [
    'removing the last name also removes the empty places before it',
    withModelName({ Brother: ['', '', 'Titus'] }, at(2), ' '),
    undefined,
  ],
  [
    'other models keep their names',
    withModelName({ Sergeant: ['Rex'], Brother: ['Titus'] }, at(0), ''),
    { Sergeant: ['Rex'] },
  ],
  [
    'a long name is cut off, but never within an emoji',
    withModelName(undefined, at(0), `${'a'.repeat(39)}💀💀`),
    { Brother: ['a'.repeat(39)] },
  ],
])('changing one model’s name leaves the others in place: %s', (_, names, expected) => {
  // In the emoji case, 39 letters leave room for one more UTF-16 unit, but an emoji takes two, so
  // it is dropped whole.
  expect(names).toEqual(expected)
})

test('named models are listed in the order of the unit, without those that it no longer fields', () => {
  // The squad has four Brothers, so the name at index 4 has no slot, and neither has a Medic. The
  // order comes from the composition, not from these keys.
  const names = { Brother: ['', 'Marek', '', '', 'Gone'], Sergeant: ['Titus'], Medic: ['Lost'] }
  const squad = { ...list.units[0]!, modelNames: names }
  expect(modelNamesLine(list, squad)).toBe('Titus (Sergeant), Marek (Brother 2)')
})

test('a model keeps its name when its type is renamed', () => {
  // The stub's modelMigrations turn Boltgun into Brother, and index 1 is shown as Brother 2.
  const squad = { ...list.units[0]!, modelNames: { Boltgun: ['', 'Marek'], Sergeant: ['Titus'] } }
  expect(modelNamesLine(list, squad)).toBe('Titus (Sergeant), Marek (Brother 2)')
})

test('damaged model names in a shared list don’t affect the other names', () => {
  // The null ends up as an empty name, and "constructor" matches no model type of the squad.
  const modelNames = JSON.parse('{"Brother": null, "constructor": ["X"], "Sergeant": ["Titus"]}')
  expect(modelNamesLine(list, { ...list.units[0]!, modelNames })).toBe('Titus (Sergeant)')
})
