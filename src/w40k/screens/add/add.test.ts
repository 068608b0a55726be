/*
 * Checks the add page's logic without rendering: synergies, suggested detachments, the catalog and
 * its rows, and the rules of a datasheet. Factions are stubbed into a shared registry when the
 * module loads, and the tests pass small armies to the real functions. The expected counts depend
 * on the exact stubs, so a unit added to one of them can change several results. Two tests also
 * change registered factions while they run.
 */
import { expect, test } from 'vitest'
import { collectionOf, owned } from '@/collection/testing'
import type { Datasheet, DetachmentRule } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import type { Roster } from '@/w40k/lists/records'
import { army, sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { buildCatalog, type CatalogView } from './addCatalog'
import { catalogRowContent } from './addHead'
import { catalogRows, reuseEqualRows } from './addRows'
import { detachmentDoorLine, detachmentDoors } from './allyCatalog'
import { datasheetRulesInList } from './datasheetRules'
import { detachmentRulesForSome, synergyCards, unitSynergy } from './synergy'

const character = ['Character', 'Infantry']
/**
 * `more` is spread last, so it can add a scope or replace the generated description.
 */
const rule = (name: string, more: Partial<DetachmentRule> = {}): DetachmentRule => ({
  name,
  description: `${name} text.`,
  ...more,
})

/**
 * Spearhead's rules cover different scopes. The second one reaches all units here, as each has
 * Infantry or Vehicle and one of the two is enough; the last one reaches none, as no unit is
 * Titanic.
 */
const faction = stubFaction('space-marines', {
  hasDatasheets: true,
  units: [
    sheet('Captain', character, { role: 'Character', attachTo: ['Squad', 'Veterans'] }),
    sheet('Medic', character, { role: 'Character', attachTo: ['Squad'] }),
    sheet('Squad', ['Infantry', 'Battleline'], {
      role: 'Battleline',
      pricing: [
        { models: 5, points: 90 },
        { models: 10, points: 180 },
      ],
    }),
    sheet('Veterans', ['Infantry'], { role: 'Infantry', pricing: [{ models: 5, points: 60 }] }),
    sheet('Tank', ['Vehicle'], { role: 'Vehicle', pricing: [{ models: 1, points: 200 }] }),
    sheet('Old Tank', ['Vehicle'], { role: 'Vehicle', legends: true }),
  ],
  detachments: [
    {
      name: 'Spearhead',
      rules: [
        rule('For Vehicles', { appliesTo: { keywords: ['Vehicle'] } }),
        rule('For Infantry and Vehicles', { appliesTo: { anyOf: [{ keywords: ['Infantry', 'Vehicle'] }] } }),
        rule('For All But Tanks', { appliesTo: { excludeUnits: ['Tank'] } }),
        rule('For Nobody Here', { appliesTo: { keywords: ['Titanic'] } }),
      ],
    },
    { name: 'Deathwatch Support', dp: 1 },
    { name: 'Deathwatch Support (Codex)', codexPreview: 'New Codex' },
  ],
})
// Only Biker and Kill Team are expected as allies. Of the rest, SQUAD differs from the faction's
// own Squad just in case, Space Marines Scouts begins with the faction's name, and Rhino lacks the
// Deathwatch keyword.
stubFaction('deathwatch', {
  units: [
    sheet('Kill Team', ['Infantry', 'Deathwatch']),
    sheet('Biker', ['Mounted', 'Deathwatch'], {}, 'A kill team may follow it.'),
    sheet('SQUAD', ['Deathwatch']),
    sheet('Space Marines Scouts', ['Deathwatch']),
    sheet('Rhino', ['Vehicle']),
  ],
})
// The one ally on offer without a further detachment. It counts towards `shown`, but is not named
// among the army's leaders on the Squad's synergy card.
stubFaction('imperial-agents', { units: [sheet('Agent', character, { attachTo: ['Squad'] })] })
// Empty, so that knights don't affect the counts until a test supplies its own.
stubFaction('imperial-knights', { units: [] })

/**
 * Stub sheets use their name as id. The cast hides a failed lookup, so a misspelt name gives
 * undefined here and fails later.
 */
const unit = (name: string) => faction.units.find(({ id }) => id === name) as Datasheet

// In the first case "For Infantry and Vehicles" also applies to the Tank, but is left out because
// it applies to all the other units too. In the second, the Captain attached to the Veterans fills
// their place, leaving the Squad as the only name.
test.each<[string, Roster, string, object]>([
  [
    'a detachment rule that applies to it, but not to every unit',
    army([], { detachmentNames: ['Spearhead'] }),
    'Tank',
    { detachmentRules: ['For Vehicles'], leads: [], ledBy: [] },
  ],
  [
    'two squads with the same name count once, and a full one doesn’t count',
    army([
      'Squad',
      { uid: 's2', unitId: 'Squad', name: 'Squad' },
      'Veterans',
      { uid: 'c', unitId: 'Captain', name: 'Captain', attachedToUid: 'Veterans' },
    ]),
    'Captain',
    { detachmentRules: [], leads: ['Squad'], ledBy: [] },
  ],
  [
    'a character that already leads a unit doesn’t count',
    army(['Veterans', { uid: 'Captain', attachedToUid: 'Veterans' }, 'Medic']),
    'Squad',
    { detachmentRules: [], leads: [], ledBy: ['Medic'] },
  ],
])('a datasheet’s synergies with the list are found: %s', (_, roster, name, expected) => {
  expect(unitSynergy(roster, unit(name), detachmentRulesForSome(roster))).toEqual(expected)
})

// Medic appears under both headings, since the second covers the whole army. Spearhead adds no
// detachment card for the Squad, although its rule that merely excludes the Tank covers it.
test('a synergy card names the matching units in the list, then all in the army', () => {
  const roster = army(['Medic'], { detachmentNames: ['Spearhead'] })
  const squad = unit('Squad')
  const synergy = unitSynergy(roster, squad, detachmentRulesForSome(roster))
  expect(synergyCards(roster, squad, synergy)).toEqual({
    ledBy: {
      title: 'Characters That Can Lead It',
      text: 'In your list now:\n• Medic\n\nIn this army:\n• Captain\n• Medic',
    },
  })
})

test('a detachment that would allow further allies is suggested until it is chosen', () => {
  const doors = (roster: Roster, nameFirst = '') => detachmentDoors(roster, 'Space Marines', { nameFirst })
  const open = army()
  // The plain and the "(Codex)" entry of the detachment yield a single suggestion.
  expect(doors(open)).toEqual([
    {
      detachment: 'Deathwatch Support',
      dp: 1,
      factionName: 'Deathwatch',
      cap: 500,
      units: ['Biker', 'Kill Team'],
    },
  ])
  // Choosing the "(Codex)" entry also settles the plain one, so neither is suggested any more.
  expect(doors(army([], { detachmentNames: ['Deathwatch Support (Codex)'] }))).toEqual([])
  expect(doors(army([], { gameType: 'combat-patrol' }))).toEqual([])

  // Biker normally comes first and mentions a kill team in its text, but the unit with the
  // matching name moves ahead of it and is the one named in the sentence.
  const [door] = doors(open, 'kill team')
  expect(detachmentDoorLine(door!, true)).toBe(
    'Take the Deathwatch Support detachment (1 DP) to add Kill Team and 1 more.',
  )
  // Zero detachment points drop the bracket, and `false` gives the faction and its points cap
  // instead of unit names.
  expect(detachmentDoorLine({ ...door!, dp: 0 }, false)).toBe(
    'Take the Deathwatch Support detachment to add up to 500 points of Deathwatch units.',
  )
})

/**
 * The neutral starting point, with nothing filtered out; tests spread their own changes over it.
 */
const VIEW: CatalogView = {
  query: '',
  sort: 'category',
  codexView: 'all',
  hiddenRoles: new Set(),
  fitsOnly: false,
  legendsShown: true,
}

// The 7 shown by role are five units in the role groups, one Legends unit and the allied Agent.
// Hiding Character and Vehicle hides Captain, Medic and Tank, hence 3. On the shelf, Medic is
// wanted but not owned, so it is missing.
test.each<[string, Partial<CatalogView>, object]>([
  [
    'by role',
    {},
    {
      groups: [
        ['Character', ['Captain', 'Medic']],
        ['Battleline', ['Squad']],
        ['Infantry', ['Veterans']],
        ['Vehicle', ['Tank']],
      ],
      shown: 7,
    },
  ],
  [
    'the chip of a hidden role stays',
    { hiddenRoles: new Set(['Character', 'Vehicle']) },
    {
      groups: [
        ['Battleline', ['Squad']],
        ['Infantry', ['Veterans']],
      ],
      roles: ['Character', 'Battleline', 'Infantry', 'Vehicle'],
      rolesHid: 3,
    },
  ],
  [
    'hidden roles don’t matter if units are sorted by price',
    { sort: 'points', hiddenRoles: new Set(['Vehicle']) },
    { groups: [['', ['Veterans', 'Squad', 'Captain', 'Medic', 'Tank']]], roles: [], rolesHid: 0 },
  ],
  [
    'by price, without sections for the roles',
    { sort: 'points' },
    { groups: [['', ['Veterans', 'Squad', 'Captain', 'Medic', 'Tank']]], roles: [] },
  ],
  [
    'only units that fit, and the number of those that don’t',
    { fitsOnly: true, sort: 'alpha' },
    { groups: [['', ['Squad', 'Veterans']]], shown: 2, fitsHid: 5 },
  ],
  [
    'only units on the shelf, even if recorded under another name',
    { shelf: collectionOf(owned('Squad', 5, { alsoAs: ['Veterans'] }), owned('Medic', 0, { want: 1 })) },
    {
      groups: [
        ['Battleline', ['Squad']],
        ['Infantry', ['Veterans']],
      ],
    },
  ],
  ['without Legends', { legendsShown: false }, { legends: [], legendsHidden: 1, shown: 6 }],
  [
    'a search that only matches allies of a detachment that isn’t chosen',
    { query: 'biker' },
    { groups: [], shown: 0, doors: 1 },
  ],
])('the catalog groups and filters its units: %s', (_, view, expected) => {
  // The Veterans in the list cost 60 of the 155 points, leaving 95. Squad at 90 and Veterans at 60
  // still fit, while the other five, Old Tank and Agent included, make up `fitsHid`.
  const catalog = buildCatalog(army(['Veterans'], { pointsLimit: 155 }), faction, { ...VIEW, ...view })
  const names = (units: readonly Datasheet[]) => units.map(({ name }) => name)
  // `toMatchObject` lets a case state only the fields it is about. Datasheets are reduced to names
  // and doors to their number to keep the cases short.
  expect({
    ...catalog,
    groups: catalog.groups.map(([role, units]) => [role, names(units)]),
    legends: names(catalog.legendsOwn),
    doors: catalog.doors.length,
  }).toMatchObject(expected)
})

test('the choice between the upcoming codex and the current one applies to allies too', () => {
  // Kept so that the empty stub can be put back at the end, because the registry is shared with
  // the tests below.
  const knights = getFactionData('11e', 'imperial-knights')!
  const units = [
    sheet('Paladin', ['Titanic'], { codexSupersededBy: 'New Codex' }),
    sheet('Paladin (Codex)', ['Titanic'], { codexPreview: 'New Codex' }),
    sheet('Warglaive', ['Armiger']),
  ]
  stubFaction('imperial-knights', { units })
  // Filtering by faction drops the allied Agent, which is offered in all three views.
  const offered = (codexView: CatalogView['codexView']) =>
    buildCatalog(army(), faction, { ...VIEW, codexView })
      .allied.filter(({ factionId }) => factionId === 'imperial-knights')
      .map(({ unit }) => unit.name)
  // Warglaive belongs to neither edition of the codex, so it stays in all three views, while each
  // of the narrower views drops one Paladin.
  expect(offered('all')).toEqual(['Paladin', 'Paladin (Codex)', 'Warglaive'])
  expect(offered('codex')).toEqual(['Paladin (Codex)', 'Warglaive'])
  expect(offered('current')).toEqual(['Paladin', 'Warglaive'])
  stubFaction('imperial-knights', knights)
})

test('adding a unit reuses the catalog’s row records; a closed group shows only its heading', () => {
  const rowsOf = (roster: Roster, isGroupOpen = (_key: string) => true) =>
    catalogRows(roster, buildCatalog(roster, faction, VIEW), {
      codexView: 'all',
      searching: false,
      isGroupOpen,
      openUnits: new Set(),
    })
  const before = rowsOf(army())
  // `toBe` demands the very same array, not just an equal one: adding a Squad changes no row
  // record, so the old array is handed back.
  expect(reuseEqualRows(before, rowsOf(army(['Squad'])))).toBe(before)
  const closed = reuseEqualRows(
    before,
    rowsOf(army(), (key) => key !== 'Character'),
  )
  // Captain and Medic disappear, while the heading of their group stays.
  expect(closed).toHaveLength(before.length - 2)
  // The last row has moved up by two places and is still the same object, so reuse doesn't depend
  // on the position.
  expect(closed.at(-1)).toBe(before.at(-1))
})

test('a catalog row shows the unit’s sizes, its copies in the list and the limit', () => {
  const squads = (count: number) =>
    army(Array.from({ length: count }, (_, at) => ({ uid: `s${at}`, unitId: 'Squad', name: 'Squad' })))
  expect(catalogRowContent(squads(2), unit('Squad'))).toMatchObject({
    role: 'Battleline',
    price: '90',
    sizes: '5: 90 · 10: 180',
    count: 2,
    atMax: false,
  })
  expect(catalogRowContent(squads(6), unit('Squad'))).toMatchObject({ atMax: true, maxLabel: 'max 6' })
  const requisition = { from: 3, pricing: [{ models: 5, points: 100 }] }
  // Takes the Squad's id so that the squads in the list count as copies of this dearer datasheet.
  const dearer = { ...unit('Veterans'), id: 'Squad', requisition }
  // The price is that of the copy about to be added: with one held the second costs 60, with two
  // held the third reaches `from: 3` and costs 100.
  expect([1, 2].map((held) => catalogRowContent(squads(held), dearer)?.price)).toEqual(['60', '100'])
  expect(catalogRowContent(army(), { ...unit('Tank'), id: 'New', pointsTbd: true })).toMatchObject({
    price: 'TBD',
  })
})

test('a datasheet lists each rule of its army and detachments once', () => {
  const armyRules = [
    { name: 'Oath', description: 'For all.' },
    { name: 'Shadow', description: 'For some.', selfScoped: true },
  ]
  const renegades = { name: 'Renegades', rules: [rule('Free', { endsArmyRules: ['Oath'] })] }
  const detachments = [...(faction.detachments ?? []), renegades]
  // Changes the registered faction in place, because `datasheetRulesInList` receives only the list
  // and the datasheet and has to find the faction's rules by itself.
  Object.assign(getFactionData('11e', 'space-marines')!, { armyRules, detachments })
  // One ability for each path: Oath repeats an army rule and must not appear twice, Grit is
  // innate, and Smoke depends on wargear and so gets a row of its own.
  const abilities = [
    { name: 'Oath', description: '' },
    { name: 'Grit', description: 'Own.' },
    { name: 'Smoke', description: 'Kit.', wargearConditional: true },
  ]
  const rulesWith = (detachment: string) => {
    const list = army([], { detachmentNames: [detachment] })
    const { innate, rows } = datasheetRulesInList(list, { ...unit('Tank'), abilities })
    // Innate abilities are listed without a prefix, which is why Grit stands alone in the results.
    return [...innate.map(({ name }) => name), ...rows.map(({ kind, name }) => `${kind}: ${name}`)]
  }
  // Unlike the synergies, this includes "For Infantry and Vehicles", as a rule that applies to all
  // units still applies to the Tank. Shadow is `selfScoped` and doesn't appear.
  expect(rulesWith('Spearhead')).toEqual([
    'Grit',
    'Army: Oath',
    'Detachment: For Vehicles',
    'Detachment: For Infantry and Vehicles',
    'Wargear: Smoke',
  ])
  // The datasheet still prints Oath, but this detachment removes it.
  expect(rulesWith('Renegades')).toEqual(['Grit', 'Detachment: Free', 'Wargear: Smoke'])
})

const BOOK = ['Champion of the Chapter', 'Librarius Adept', 'Venerable Battle-Brother']
// "crucible" matches the heading and "own character" the part of the note before its colon, so
// both return all three archetypes. With 100 points, the third no longer fits.
test.each<[string, Roster, Partial<CatalogView>, string[]]>([
  ['all, without a search', army(), {}, BOOK],
  ['those whose names match the search', army(), { query: 'librarius' }, ['Librarius Adept']],
  ['all, for a search by their heading', army(), { query: 'crucible' }, BOOK],
  ['all, for a search by the note below their heading', army(), { query: 'own character' }, BOOK],
  [
    'only those that still fit',
    army([], { pointsLimit: 100 }),
    { fitsOnly: true },
    ['Champion of the Chapter', 'Librarius Adept'],
  ],
])(
  'the catalog offers the right archetypes for the player’s own characters: %s',
  (_, roster, view, names) => {
    expect(buildCatalog(roster, faction, { ...VIEW, ...view }).archetypes.map(({ name }) => name)).toEqual(
      names,
    )
  },
)

test('a search lists units with a matching name before those that only mention it in their rules', () => {
  // Reads `stage`, which is declared below, so it may only be called after that declaration has
  // run.
  const search = (query: string) =>
    catalogRows(army(), buildCatalog(army(), stage, { ...VIEW, query }), {
      codexView: 'all',
      searching: true,
      // Reports all groups as closed, yet the expected rows include units: a search shows them
      // regardless.
      isGroupOpen: () => false,
      openUnits: new Set(),
    }).map((row) =>
      row.type === 'unit' ? row.unit.name : row.type === 'group' ? `${row.key} ${row.count}` : '',
    )
  const stage = {
    ...faction,
    units: [
      sheet('Boss', character, { role: 'Character' }, 'He leads Boyz.'),
      sheet('Boyz Minder', character, { role: 'Character' }),
      sheet('Beast Boyz', ['Infantry'], { role: 'Battleline' }),
      sheet('Boyz', ['Infantry'], { role: 'Battleline' }),
      sheet('Gretchin', ['Infantry'], { role: 'Battleline' }, 'Smaller than Boyz.'),
      sheet('Old Boyz', ['Infantry'], { role: 'Infantry', legends: true }),
    ],
  }
  // Battleline precedes Character because it holds the exact match, Boyz, which also comes before
  // Beast Boyz. Boss and Gretchin mention Boyz only in their text, so they follow even the
  // Legends.
  expect(search('boyz')).toEqual([
    ...['Battleline 2', 'Boyz', 'Beast Boyz', 'Character 1', 'Boyz Minder', 'Legends 1', 'Old Boyz'],
    ...['found by text 2', 'Boss', 'Gretchin'],
  ])
  // No name matches here, so Boss appears under its own role instead of the group for text
  // matches.
  expect(search('leads')).toEqual(['Character 1', 'Boss'])
})
