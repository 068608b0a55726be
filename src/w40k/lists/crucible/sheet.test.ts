/*
 * Builds whole datasheets from character ids and checks their abilities, composition and parts. In
 * an id such as `crucible:twins:one+two+two-blade:Ann`, the archetype is followed by the picks,
 * joined by "+", and the character's name; "*3" marks a pick taken three times. Most tests share
 * `book` and the `sheet` helper, while the army rule test brings its own archetype, rules and
 * faction.
 */
import { expect, test } from 'vitest'
import type { CrucibleBook, CrucibleProfile } from '@/w40k/data/crucible'
import type { Faction } from '@/w40k/data/records'
import { crucibleSheet } from './sheet'
import { node } from './testing'

const blade: CrucibleProfile = { type: 'Melee Weapons', name: 'Blade', chars: { A: '4', WS: '3+' } }
/**
 * There is no `invuln` field, so the "4+" in the expected texts has to be read from the name.
 */
const save: CrucibleProfile = { type: 'Abilities', name: 'Invulnerable Save (4+)' }
const statline: CrucibleProfile = { type: 'Unit', name: 'Lords', chars: { M: '6"' } }
/**
 * The key is part of the blade's key, so that each model's blade can be picked separately.
 */
const model = (key: string) =>
  node(key, { type: 'model', children: [node(`${key}-blade`, { name: 'Blade', profiles: [blade] })] })

const lord = node('lord', {
  name: 'Lord',
  pts: 60,
  profiles: [statline, save],
  rules: [{ name: 'Crucible' }, { name: 'Deep Strike' }, { name: 'Lethal Hits' }],
  children: [node('blade', { name: 'Blade', profiles: [blade] })],
})
const twins = node('twins', {
  name: 'Twins',
  profiles: [statline, save],
  children: [model('one'), model('two')],
})

/**
 * An empty rule text still gives an ability row, whereas null gives none: Deep Strike appears on
 * the sheet and Lethal Hits does not.
 */
const book: CrucibleBook = {
  archetypes: [lord, twins],
  rules: new Map([
    ['Deep Strike', ''],
    ['Lethal Hits', null],
  ]),
  texts: new Map(),
}
const orks = { id: 'orks', name: 'Orks', units: [] } as unknown as Faction
const sheet = (id: string) => crucibleSheet(book, orks, id, [orks])

// The statline is called "Lords" in the data but takes the character's name on the sheet.
test('the datasheet of a single-model character has its name and everything that was picked', () => {
  expect(sheet('crucible:lord:blade*3:')).toMatchObject({
    name: 'Lord',
    points: 60,
    statlines: [{ label: 'Lord', M: '6"' }],
    abilities: [
      { name: 'Deep Strike', description: '' },
      { name: 'Crucible', description: expect.stringContaining('cannot be given Enhancements') },
      { name: 'Invulnerable Save', description: 'This model has a 4+ invulnerable save.' },
    ],
    composition: { singleModel: true, weaponCounts: { blade: 3 }, models: [{ name: 'Lord' }] },
    crucible: { archetypeName: 'Lord', parts: ['3× Blade'] },
  })
})

// Only the second twin picks a blade, hence the weapon counts 0 and 1.
test('in a character’s unit with several models, each has its own weapons', () => {
  const twin = sheet('crucible:twins:one+two+two-blade:Ann')
  expect(twin?.composition?.models.map(({ fixedWeapons }) => fixedWeapons.length)).toEqual([0, 1])
  expect(twin?.pricing).toEqual([{ models: 2, points: 0 }])
  expect(twin?.abilities.at(-1)?.description).toBe('Models in this unit have a 4+ invulnerable save.')
  expect(twin?.crucible).toMatchObject({ parts: ['one', 'two', 'two: Blade'] })
})

// The faction lists Oath of Moment first in each row, so the result shows that the order of its
// rules doesn't decide.
test.each([
  ['Combat Doctrines', ['Oath of Moment', 'Combat Doctrines']],
  ['Oath of Moment', ['Oath of Moment']],
  ['Templar Vows', ['Oath of Moment', 'Templar Vows']],
])('a character has the army rule of its Chapter: %s', (expected, names) => {
  const marine = node('marine', { rules: [{ name: 'Combat Doctrines' }] })
  const rules = new Map([['Combat Doctrines', '']])
  const chapter = { ...orks, armyRules: names.map((name) => ({ name, description: '' })) }
  const character = crucibleSheet({ ...book, archetypes: [marine], rules }, chapter, 'crucible:marine::', [])
  expect(character?.abilities[0]?.name).toBe(expected)
})

// The key is also a property that plain objects inherit, which must not pass for an archetype.
test('an archetype that the faction lacks has no datasheet', () => {
  expect(sheet('crucible:constructor::')).toBeUndefined()
})
