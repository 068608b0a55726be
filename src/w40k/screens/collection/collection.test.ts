import { expect, test } from 'vitest'
import { ownershipLabel } from '@/collection/coverage'
import { setWant } from '@/collection/edits'
import { wishEntries } from '@/collection/queries'
import { decodeFileText } from '@/collection/spreadsheet/cells'
import { applyCsvRows } from '@/collection/spreadsheet/importing'
import { readCollectionCsv } from '@/collection/spreadsheet/reading'
import { collectionToCsv } from '@/collection/spreadsheet/writing'
import { collectionOf, owned, TEST_TIME } from '@/collection/testing'
import { contentKey, installContent } from '@/i18n/content'
import { installDataLanguage } from '@/i18n/tr'
import { getFactionData } from '@/w40k/data/registry'
import { crucibleBook } from '@/w40k/lists/crucible/books'
import { crucibleIdFor } from '@/w40k/lists/crucible/builds'
import { patrolsFor } from '@/w40k/lists/formats/patrols'
import { sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { entry, list } from '@/w40k/lists/testing'
import { csvNames, csvUnitName } from './csvNames'
import { fieldableFor } from './fieldable'
import { listShortfall, rosterCoverage } from './listCoverage'
import { COLLECTION_GAME_ADAPTERS } from './shelfGame'
import { shelfMatcher } from './shelfMatcher'

const sold = (...sizes: number[]) => ({ pricing: sizes.map((models) => ({ models, points: models * 8 })) })
const orks = stubFaction('orks', {
  name: 'Orks',
  units: [
    { ...sheet('Boyz', ['Battleline'], { role: 'Battleline', ...sold(10, 20) }), id: 'boyz' },
    { ...sheet('Meganobz', ['Infantry'], { role: 'Infantry', ...sold(2, 3, 5, 6) }), id: 'meganobz' },
    { ...sheet('Da Twins', ['Epic Hero'], { role: 'Epic Hero', ...sold(2) }), id: 'twins' },
    {
      ...sheet('Crusader Squad', ['Infantry'], {
        role: 'Infantry',
        pricing: [
          { models: 10, points: 160, counts: { 'Sword Brother': 1, Neophyte: 4, Initiate: 5 } },
          { models: 20, points: 305, counts: { 'Sword Brother': 1, Neophyte: 8, Initiate: 11 } },
        ],
      }),
      id: 'crusaders',
    },
    {
      ...sheet('Big Gunz', ['Vehicle'], {
        role: 'Vehicle',
        ...sold(1),
        requisition: { from: 3, pricing: [{ models: 1, points: 10 }] },
      }),
      id: 'gunz',
      legacyIds: ['shootaz'],
      legacyNames: ['Big Shootaz'],
    },
    {
      ...sheet('Dead Big Gunz (Codex)', ['Vehicle'], { role: 'Vehicle' }),
      id: 'new-gunz',
      codexPreview: 'Next Book',
      replacesId: 'gunz',
    },
  ],
})

const squad = (uid: string, unitId = 'boyz') =>
  entry(uid, { unitId, name: unitId, tierIndex: unitId === 'boyz' ? 1 : 0 })

test('with 30 models for two squads of 20, one is owned and the other needs 10 more', () => {
  const roster = list([squad('a'), squad('b')])
  const collection = collectionOf(owned('boyz', 25), owned('boyz', 5, { factionId: 'orks~x' }))
  const { byUnit, modelsMissing, pointsMissing } = rosterCoverage(roster, collection)
  expect([...byUnit.values()].map(ownershipLabel)).toEqual(['Owned', 'Need 10 more'])
  expect([modelsMissing, pointsMissing]).toEqual([10, 160])

  const { rows, models } = listShortfall(roster, collection, 'orks~x')
  expect(models).toBe(10)
  const complete = applyCsvRows(collection, rows, TEST_TIME)
  expect(complete.entries.map((row) => row.models)).toEqual([25, 15])
  expect(listShortfall(roster, complete).rows).toEqual([])
})

test('a model recorded under a datasheet’s former name covers one unit of the renamed datasheet, not two', () => {
  const collection = collectionOf(owned('shootaz', 1))
  const roster = list([squad('a', 'gunz'), squad('b', 'gunz')])
  expect([...rosterCoverage(roster, collection).byUnit.values()].map(ownershipLabel)).toEqual([
    'Owned',
    'Not owned',
  ])
  const { rows } = listShortfall(roster, collection)
  const again = read('faction,unit,owned\nOrks,Big Gunz,2').rows
  for (const taken of [rows, again])
    expect(applyCsvRows(collection, taken, TEST_TIME).entries).toMatchObject([
      { unitId: 'shootaz', models: 2 },
    ])
})

test('a wish made from a list is added to the models recorded under the datasheet’s former name', () => {
  const roster = list([squad('a', 'gunz'), squad('b', 'gunz')])
  const collection = collectionOf(owned('shootaz', 1))
  const [missing] = rosterCoverage(roster, collection).shopping
  const wished = setWant(collection, missing!, 1, TEST_TIME)
  expect(wished.entries).toMatchObject([{ unitId: 'shootaz', models: 1, want: 1 }])
  // One press removes the wish, even if it is stored apart from the models or under both ids.
  for (const want of [undefined, 2]) {
    const apart = collectionOf(owned('shootaz', 1, { want }), owned('gunz', 0, { want: 1 }))
    expect(wishEntries(setWant(apart, missing!, 0, TEST_TIME))).toEqual([])
  }
})

test('a squad is incomplete if it lacks a special model that no other can replace', () => {
  const makeup = { 'Sword Brother': 0, Neophyte: 4, Initiate: 6 }
  const collection = collectionOf(owned('crusaders', 10, { makeup }), owned('twins', 1))
  const roster = list([squad('a', 'crusaders'), squad('b', 'twins'), squad('c', 'gone')])
  const { byUnit, shopping } = rosterCoverage(roster, collection)
  expect([...byUnit.values()].map(({ covered, needed }) => [covered, needed])).toEqual([
    [9, 10],
    [1, 1],
    [0, 1],
  ])
  expect(shopping.map(({ name }) => name)).toEqual(['Crusader Squad', 'gone'])

  const two = list([squad('a', 'crusaders'), squad('b', 'crusaders')])
  const complete = applyCsvRows(collection, listShortfall(two, collection).rows, TEST_TIME)
  expect(listShortfall(two, complete).models).toBe(0)
})

test('a player’s models form units of the largest possible size, as many as an army may include', () => {
  const collection = collectionOf(
    owned('meganobz', 7),
    owned('boyz', 90, { hobby: { painted: 12, built: 0 } }),
    owned('crusaders', 20, {
      makeup: { 'Sword Brother': 2, Neophyte: 8, Initiate: 10 },
      hobby: { painted: 10, built: 0 },
    }),
  )
  const fielded = (paintedOnly: boolean) =>
    fieldableFor(orks, collection, { most: () => 3, paintedOnly }).units.map(
      ({ unit, copies, models }) => `${unit.id} ${copies}×${models}`,
    )
  expect(fielded(false)).toEqual(['boyz 3×20', 'crusaders 2×10', 'meganobz 1×6'])
  expect(fielded(true)).toEqual(['boyz 1×10', 'crusaders 1×10'])
  const dearer = fieldableFor(orks, collectionOf(owned('gunz', 3)), { most: () => 3, paintedOnly: false })
  expect(dearer.points).toBe(8 + 8 + 10)
})

test('a collection can field characters that the player built in the Crucible, up to the number that an army may include', () => {
  const { archetypes } = crucibleBook('orks')
  const [rex, max] = ['Rex', 'Max'].map((name) => crucibleIdFor(archetypes[0]!.key, { picks: {} }, name))
  const { units, points } = fieldableFor(
    getFactionData('11e', 'orks')!,
    collectionOf(owned(rex!, 2), owned(max!, 2)),
    { most: () => 3, paintedOnly: false },
  )
  expect(units.map(({ unit, copies }) => `${unit.name} ${copies}`)).toEqual(['Max 1', 'Rex 2'])
  expect(points).toBe(3 * archetypes[0]!.pts!)
})

test('searching a shelf for an upcoming datasheet finds the current datasheet that it replaces', () => {
  const found = (query: string) => {
    const hintOf = shelfMatcher(orks.units, query)
    return orks.units.flatMap((unit) => (hintOf(unit) === undefined ? [] : [`${unit.id}:${hintOf(unit)}`]))
  }
  expect(found('dead big')).toEqual(['gunz:Codex: Dead Big Gunz'])
  expect(found('boyz')).toEqual(['boyz:'])
  expect(found('')).toHaveLength(5)
})

const NAMES = { '11e': csvNames('11e'), hh3: csvNames('10e') }
const read = (text: string) => readCollectionCsv(text, NAMES, '11e')

test.each([
  ['Orks', 'boyz', 'boyz'],
  ['ork', 'Boys', 'boyz'],
  ['Orks', 'Big Shootaz', 'gunz'],
  ['Orks', 'Dead Big Gunz', 'gunz'],
  ['Ultramarines', 'Terminators', 'terminator-squad'],
  ['Orks', 'constructor', undefined],
  ['Nobody', 'Boyz', undefined],
])(
  'the names %s / %s in a spreadsheet find their datasheet, or none if they are unknown',
  (faction, unit, unitId) => {
    expect(NAMES['11e'].target(faction, unit)?.unitId).toBe(unitId)
  },
)

test.each(['T’au Empire', 'Tau', 'tau-empire'])('%s is recognised as the faction’s name', (name) => {
  const unit = getFactionData('11e', 'tau-empire')!.units[0]!
  expect(NAMES['11e'].target(name, unit.name)?.factionId).toBe('tau-empire')
})

test('a spreadsheet may use the translated names that the app shows', () => {
  const { target, knowsFaction } = NAMES['11e']
  expect(knowsFaction('Grünhäute')).toBe(false)
  installDataLanguage('de', new Map())
  installContent({ t: { [contentKey('Orks')]: 'Grünhäute', [contentKey('Meganobz')]: 'Großbosse' } })
  expect(target('Grünhäute', 'Großbosse')?.unitId).toBe('meganobz')
  installDataLanguage('en', new Map())
  installContent(null)
})

test('spreadsheets from other programs are read, whatever their columns, quotes and gaps', () => {
  const { rows, problems } = read(
    '\uFEFFArmy,Datasheet,Qty,Assembled,Painted,Wish,constructor\r\nOrks,"Boyz",12 models,5,3,,x\r\n\r\n,,5\nOrks,Nobz Mob,1\nOrks,Meganobz,,,,4\nOrks,Boyz,,,',
  )
  expect(rows).toMatchObject([
    { unitId: 'boyz', models: 12, built: 5, painted: 3 },
    { unitId: 'meganobz', models: undefined, want: 4 },
  ])
  expect(problems.map(({ line, reason }) => [line, reason])).toEqual([
    [4, 'no such datasheet in that faction'],
    [6, 'no count and no wishlist number'],
  ])
  // Importing a wish list doesn't change what is owned.
  const before = collectionOf(owned('meganobz', 7, { hobby: { painted: 2, built: 1 } }))
  const after = applyCsvRows(before, rows, TEST_TIME)
  expect(after.entries[0]).toEqual({ ...before.entries[0], want: 4 })
  expect(applyCsvRows(after, rows, TEST_TIME)).toBe(after)
})

test.each([
  ['copied cells', 'Orks\tBoyz\t12\n\tBoyz\t1\nOrks\tMeganobz\t3'],
  ['a program with decimal commas', 'faction;unit;owned\nOrks;"Boyz";12\nOrks;Meganobz;3'],
  ['semicolons within a cell', 'faction,unit,owned,"a;b;c;d"\nOrks,Boyz,12\nOrks,Meganobz,3'],
  ['points, below a title', 'My models,,,\nArmy,Squad,Points,Qty\nOrks,Boyz,85,12\nOrks,Meganobz,105,3'],
  ['semicolons, below a title', 'My models\nfaction;unit;owned\nOrks;Boyz;12\nOrks;Meganobz;3'],
  ['inches', 'Orks\tBoyz\t12\t\t\t\t1" tall\nOrks\tMeganobz\t3\t\t\t\t2" tall'],
  ['ditto marks', 'Orks\tBoyz\t12\t\t\t\t"\nOrks\tMeganobz\t3\t\t\t\t"'],
  ['numbered rows', 'Number,Faction,Unit,Owned\n1,Orks,Boyz,12\n2,Orks,Meganobz,3'],
  ['a sum above its header', 'Total,15,models\nArmy,Squad,Points,Qty\nOrks,Boyz,85,12\nOrks,Meganobz,105,3'],
  ['German columns', 'Armee;Einheit;Punkte;Anzahl;3D-Druck\nOrks;Boyz;85;12\nOrks;Meganobz;105;3;x'],
  ['names under “Models”', 'Army,Models,Qty\nOrks,Boyz,12\nOrks,Meganobz,3'],
  ['counts under a name of their own', 'Army,Squad,On the shelf\nOrks,Boyz,12\nOrks,Meganobz,3'],
  ['a German name for the counts', 'Armee;Einheit;Stück\nOrks;Boyz;12\nOrks;Meganobz;3'],
  ['what is owned, row by row', 'Orks,Boyz,12,owned\nOrks,Meganobz,3,owned'],
])('units and their counts are found in spreadsheets of many layouts: %s', (_, text) => {
  expect(read(text).rows).toMatchObject([
    { unitId: 'boyz', models: 12 },
    { unitId: 'meganobz', models: 3 },
  ])
})

test('special characters are read correctly in whichever encoding the file was saved', () => {
  const saved = Uint8Array.of(0x47, 0x72, 0xf6, 0xdf, 0x65, 0x20, 0x92, 0x80)
  expect(decodeFileText(saved)).toBe('Größe ’€')
  expect(decodeFileText(Uint8Array.of(0xff, 0xfe, 0x47, 0, 0xf6, 0, 0x19, 0x20))).toBe('Gö’')
  expect(decodeFileText(new TextEncoder().encode('\uFEFFGröße ’\uFFFD'))).toBe('Größe ’\uFFFD')
})

test('counts written as “2x5”, “10 + 5” or “3 of 5” are understood', () => {
  const counts = ['2x5,yes', '10 + 5,50%', '3 of 5,2', '4 of 10,x', '10.0,', '+5,-', 'x3,x']
  const { rows } = read(`Army,Unit,Qty,Painted\n${counts.map((row) => `Orks,Boyz,${row}`).join('\n')}`)
  expect(rows.map(({ models, painted }) => [models, painted])).toEqual([
    [10, undefined],
    [15, undefined],
    [3, 2],
    [4, undefined],
    [10, undefined],
    [5, undefined],
    [3, undefined],
  ])
  // Points are never mistaken for the number of models.
  expect(read('Army,Squad,Points,#\nOrks,Boyz,85,12')).toMatchObject({
    rows: [],
    problems: [{ unit: 'Boyz' }],
  })
})

test('several rows of one unit are added up, and importing them again changes nothing', () => {
  const { rows } = read('Orks,Boyz,10,2,5\nOrks,Meganobz,3\nOrks,Boyz,10,,3,1')
  const after = applyCsvRows(collectionOf(owned('boyz', 4)), rows, TEST_TIME)
  expect(after.entries).toMatchObject([
    { unitId: 'boyz', models: 20, hobby: { painted: 8, built: 2 }, want: 1 },
    { unitId: 'meganobz', models: 3 },
  ])
  expect(applyCsvRows(after, rows, TEST_TIME)).toEqual(after)
})

test('an exported collection can be imported again with its shelves', () => {
  const name = (factionId: string, text: string) => ({ ...owned('~name', 0, { factionId }), name: text })
  const before = collectionOf(
    owned('boyz', 12, { name: 'Boyz', hobby: { painted: 3, built: 2 }, want: 1, alsoAs: ['meganobz'] }),
    name('orks', 'Main'),
    owned('boyz', 5, { name: 'Boyz', factionId: 'orks~x', label: 'Red Ones' }),
    name('orks~x', 'Glass, "big" one'),
    owned('boyz', 1, { name: 'Boyz', factionId: 'orks~a' }),
    name('orks~a', 'Wardrobe'),
  )
  const sheetText = collectionToCsv(before, {
    faction: () => 'Orks',
    unit: (_, unitId) => orks.units.find(({ id }) => id === unitId)?.name,
  })
  expect(sheetText.match(/Main|Glass|Wardrobe/g)).toEqual(['Main', 'Glass', 'Wardrobe'])
  const after = applyCsvRows(collectionOf(), read(sheetText).rows, TEST_TIME)
  const shelves = (collection: typeof before) =>
    collection.entries
      .map(({ factionId, ...row }) => JSON.stringify({ ...row, extra: factionId.includes('~') }))
      .sort()
  const names = ['Boyz', 'Boyz', 'Boyz', 'Glass, "big" one', 'Main', 'Wardrobe']
  expect(after.entries.map((entry) => entry.name).sort()).toEqual(names)
  expect(shelves(after).map((row) => JSON.parse(row))).toEqual(shelves(before).map((row) => JSON.parse(row)))
})

test('shelves without a name, or with the same one, keep their models when the spreadsheet is imported again', () => {
  const name = (shelf: string, text: string) => ({ ...owned('~name', 0, { factionId: shelf }), name: text })
  const before = collectionOf(
    ...['orks', 'orks~a', 'orks~b', 'orks~c'].map((factionId, at) => owned('boyz', at + 1, { factionId })),
    name('orks~b', 'Case'),
    name('orks~c', 'case'),
  )
  const sheetText = collectionToCsv(before, { faction: () => 'Orks', unit: () => 'Boyz' })
  const counts = ({ entries }: typeof before) => entries.map(({ factionId, models }) => [factionId, models])
  expect(counts(applyCsvRows(before, read(sheetText).rows, TEST_TIME))).toEqual(counts(before))
})

test('the player’s own characters and the units of a box survive an export and import', () => {
  const units = [
    crucibleIdFor('hordeboss', { picks: { choppa: 1 } }, 'Rex, "the" [Boy/z]'),
    patrolsFor('11e', 'orks')[0]!.units[0]!.id,
    'boyz',
  ]
  const sheetText = collectionToCsv(collectionOf(...units.map((unitId) => owned(unitId, 1))), {
    faction: () => 'Orks',
    unit: (factionId, unitId) => csvUnitName(COLLECTION_GAME_ADAPTERS['11e'], factionId, unitId),
  })
  expect(sheetText).toContain('\nOrks,Boyz,1,')
  const { rows, problems } = read(sheetText)
  expect([rows.map(({ unitId }) => unitId).sort(), problems]).toEqual([units.sort(), []])
})
