import { expect, test } from 'vitest'
import { HH3 } from '@/collection/records'
import { applyCsvRows } from '@/collection/spreadsheet/importing'
import { readCollectionCsv } from '@/collection/spreadsheet/reading'
import { collectionToCsv } from '@/collection/spreadsheet/writing'
import { collectionOf, owned, TEST_TIME } from '@/collection/testing'
import { factionById } from '../../lists/pack'
import { testForce, withUnits } from '../../testing/forces'
import { TEST_PACK } from '../../testing/pack'
import { hh3CsvNames } from './csvNames'
import { forceCoverage } from './forceCoverage'
import { heresyShelves } from './shelfGame'
import { modelsPerBox, sizeRange, unitAtSize } from './sizes'
import { createForceFromShelf, fieldableForce } from './startForce'

const SHARED = factionById(TEST_PACK, 'legiones-astartes')!
const WOLVES = factionById(TEST_PACK, 'space-wolves')!
const named = (name: string) => SHARED.units.find((unit) => unit.name === name)!
const own = (name: string, models: number, factionId = 'legiones-astartes') => {
  const unit = factionById(TEST_PACK, factionId)!.units.find((entry) => entry.name === name)!
  return owned(unit.id, models, { factionId, name, edition: HH3 })
}

test('models are added to a unit in the order of the data, each type up to its limit', () => {
  const squad = named('Line Squad')
  expect([sizeRange(squad), modelsPerBox(squad)]).toEqual([{ min: 5, max: 20 }, 5])
  expect(unitAtSize(squad, 8)).toEqual({
    config: { modelCounts: { 'Line Sergeant': 1, 'Line Trooper': 7 } },
    points: 90,
  })
  // Loaders and marksmen count towards one limit of 5 to 15 models.
  expect(sizeRange(named('Gun Team'))).toEqual({ min: 5, max: 15 })
})

test.each([
  ['two full squads, and 3 models are left over', 'Line Squad', 43, ['20×2']],
  ['a smaller squad of what is left', 'Line Squad', 25, ['20×1', '5×1']],
  ['one per army', 'Captain Varro', 12, ['1×1']],
  ['too few for a squad', 'Line Squad', 4, []],
])('the models on a shelf are split into units: %s', (_, name, models, expected) => {
  const { units } = fieldableForce(SHARED, collectionOf(own(name, models)), false)
  expect(units.map(({ size, copies }) => `${size}×${copies}`)).toEqual(expected)
})

test('two squads share the models of one shelf, and models from 40k don’t count', () => {
  const force = withUnits(testForce(), { 'primary/Troops#0': 'Line Squad', 'primary/Troops#1': 'Line Squad' })
  const { unitId } = own('Line Squad', 0)
  const collection = collectionOf(own('Line Squad', 8), owned(unitId, 20, { factionId: 'legiones-astartes' }))
  const { byUnit, pointsMissing, shopping } = forceCoverage(TEST_PACK, force, collection)
  expect([...byUnit.values()].map(({ status, missing }) => [status, missing])).toEqual([
    ['owned', 0],
    ['partial', 2],
  ])
  expect([pointsMissing, shopping[0]?.models]).toEqual([60, 2])
})

test('a force started from a shelf gets officers first, then units in the detachments that these unlock, and a reason for each unit left out', () => {
  const shelf = collectionOf(
    own('Centurion', 2),
    own('Line Squad', 80),
    own('Predator Squadron', 1),
    own('Gun Team', 15),
    own('Great Tank', 1),
  )
  const { force, added, unplaced } = createForceFromShelf(
    TEST_PACK,
    SHARED,
    fieldableForce(SHARED, shelf, false),
    {
      name: 'Shelf',
      allegiance: 'loyalist',
      legion: 'space-wolves',
    },
  )
  expect(force.detachments[0]!.fills.map(({ role }) => role).sort()).toEqual([
    ...['Command', 'Command', 'Troops', 'Troops', 'Troops', 'Troops'],
  ])
  expect(added).toEqual(['Armoured Fist', 'Gun Line'])
  expect(unplaced.map(({ unit, reason }) => [unit.name, reason])).toEqual([
    ['Great Tank', 'no detachment this list can add has a Lord of War slot'],
  ])

  const loyal = fieldableForce(SHARED, collectionOf(own('Captain Varro', 1)), false)
  const traitors = createForceFromShelf(TEST_PACK, SHARED, loyal, { name: 'Shelf', allegiance: 'traitor' })
  expect(traitors.unplaced[0]?.reason).toBe('Loyalist forces only')

  expect(() =>
    createForceFromShelf(
      { ...TEST_PACK, forceSystem: undefined },
      SHARED,
      fieldableForce(SHARED, shelf, false),
      {
        name: 'Shelf',
        allegiance: 'loyalist',
      },
    ),
  ).toThrow('missing the primary')
})

test('an exported collection spreadsheet can be imported again', () => {
  const shelf = collectionOf(
    { ...own('Line Squad', 25), hobby: { painted: 5, built: 3 }, alsoAs: [named('Old Guard').id] },
    { ...own('Wolf Lord', 0, 'space-wolves'), want: 1 },
    own('Grey Pack', 3, 'space-wolves'),
  )
  const game = heresyShelves(TEST_PACK)
  const sheet = collectionToCsv(shelf, {
    faction: game.factionName,
    unit: (factionId, unitId) => game.unit(factionId, unitId)?.name,
  })
  const names = hh3CsvNames(TEST_PACK)
  const { rows, problems } = readCollectionCsv(sheet, { hh3: names, '11e': names }, '11e')
  expect(problems).toEqual([])
  const back = applyCsvRows(collectionOf(), rows, TEST_TIME)
  const sorted = (entries: typeof shelf.entries) =>
    [...entries].sort((a, b) => a.unitId.localeCompare(b.unitId))
  expect(sorted(back.entries)).toEqual(sorted(shelf.entries))
  expect(names.target('Space Wolves', 'Grey Packs')?.unitId).toBe(WOLVES.units[1]!.id)
  expect(hh3CsvNames(undefined).knowsFaction('Space Wolves')).toBe(false)
  const players = 'Game,Army,Unit,Qty\nHH 2.0,Space Wolves,Lines,10'
  expect(readCollectionCsv(players, { hh3: names, '11e': names }, '11e').rows).toMatchObject([
    { edition: HH3, factionId: SHARED.id, unitId: named('Line Squad').id, models: 10 },
  ])
})
