import { expect, test } from 'vitest'
import type { Faction, WeaponProfile } from '@/w40k/data/records'
import { getEditionFactions } from '@/w40k/data/registry'
import { group, model, option, unit, weapon } from '@/w40k/data/testing'
import { builtinPatrols } from './books'
import { checkEdition, checkPatrols } from './breaches'
import { mergeEdition } from './merge'
import { checkTables, missingCommandPointRows, type RuleTableRowNames } from './ruleTables'
import type { FactionFacts, SheetFacts } from './source/factions'
import { indexTexts, parseTexts } from './texts'

test('the app’s data set passes all checks', () => {
  const factions = getEditionFactions('11e')
  expect([...checkEdition(factions), ...checkTables(factions), ...missingCommandPointRows(factions)]).toEqual(
    [],
  )
  expect(checkPatrols(builtinPatrols())).toEqual([])
})

test.each<[string, RuleTableRowNames, string[]]>([
  [
    'in another letter case',
    { factionId: 'tau-empire', detachment: "Mont'ka" },
    ['table: no detachment "Mont\'ka" in tau-empire'],
  ],
  [
    'of another detachment',
    { detachment: 'Kauyon', rule: 'Killing Blow' },
    ['table: no rule "Killing Blow" in any faction'],
  ],
  ['that is in the data', { factionId: 'orks', wargear: 'kustom force field' }, []],
])(
  'the check of rule tables only reports names that match nothing in the data: a name %s',
  (_, row, gaps) => {
    expect(checkTables(getEditionFactions('11e'), { table: [row] }, {})).toEqual(gaps)
  },
)

test('a name on the list of known gaps in the data is reported once the data contains it', () => {
  const gaps = { 'table: no unit "Git"': 'why', 'table: no unit "Boyz"': 'why' }
  const rows = ['Git', 'Boyz'].map((unit) => ({ factionId: 'orks', unit }))
  expect(checkTables(getEditionFactions('11e'), { table: rows }, gaps)).toEqual([
    'table: no unit "Boyz" is no gap any more: take it out of KNOWN_GAPS',
  ])
})

const sheet = (name: string, more: Partial<SheetFacts> = {}): SheetFacts => ({
  id: name.toLowerCase(),
  name,
  keywords: ['Infantry', name],
  statlines: [],
  weapons: [],
  abilities: [],
  ruleRefs: [],
  pricing: [{ models: 1, points: 10 }],
  wordings: {},
  ...more,
})
const facts = (...units: SheetFacts[]): FactionFacts[] => [
  {
    id: 'orks',
    name: 'Orks',
    edition: '11e',
    hasDatasheets: true,
    units,
    detachments: [
      { name: 'War Horde', rules: [{ name: 'Waaagh', description: '' }], wordings: { Waaagh: 'mark' } },
    ],
  },
]
const texts = (kind: 'ability' | 'detachment' | 'stratagem', source: string) =>
  indexTexts(parseTexts(source, { file: 'x.md', folder: 'orks', kind }))

test('a Leader’s text lists the units that it leads, under the names of their datasheets', () => {
  const boss = sheet('Boss', { attachTo: ['BOYZ'], abilities: [{ name: 'Leader', description: '' }] })
  const { factions, problems } = mergeEdition(facts(boss, sheet('Boyz')), texts('ability', ''), {})
  expect(factions[0]?.units[0]?.abilities[0]?.description).toBe(
    'This model can lead any one of these units:\n• Boyz',
  )
  expect(problems).toEqual([])
  const named = ['Support', 'Leader'].map((name) => ({ name, description: '' }))
  const support = { support: true, abilities: named, ruleRefs: ['Leader', 'Waaagh!'] }
  const medic = sheet('Medic', { attachTo: ['Boyz'], ...support })
  const supported = mergeEdition(facts(medic, sheet('Boyz')), texts('ability', ''), {}).factions[0]?.units[1]
  expect(supported?.abilities.map((ability) => ability.name)).toEqual(['Support'])
  expect(supported?.ruleRefs).toEqual(['Support', 'Waaagh!'])
  const lonely = mergeEdition(facts(sheet('Boss', { attachTo: ['Gits'] })), texts('ability', ''), {})
  expect(lonely.problems).toEqual(['orks/boss: leads "Gits", which no faction has'])
})

test('a correction applies to its datasheet or to a whole faction, and is reported if it changes nothing', () => {
  const { factions, problems } = mergeEdition(facts(sheet('Boyz'), sheet('Nobz')), texts('ability', ''), {
    'orks/boyz': (unit) => {
      unit.role = 'Battleline'
    },
    'orks/*': (unit) => {
      unit.legends = true
    },
    nobz: (unit) => {
      unit.name = 'Nobz'
    },
  })
  expect(factions[0]?.units.map((unit) => [unit.role, unit.legends])).toEqual([
    ['Battleline', true],
    [undefined, true],
  ])
  expect(problems).toEqual(['the correction of "nobz" changes nothing any more'])
})

test('if a correction makes a unit’s model limit unreachable, the limit is removed', () => {
  const kind = (name: string) => ({ name, max: 4, fixedWeapons: [], weaponGroups: [] })
  const models = [{ ...kind('Boy'), fill: true }, kind('Burna'), kind('Shoota')]
  const caps = (max: number) => [
    { key: 'all', max: 6, models: ['Burna', 'Shoota'] },
    { key: 'burnas', max, models: ['Burna'] },
  ]
  const boyz = sheet('Boyz', {
    pricing: [{ models: 10, points: 80 }],
    composition: { models, sharedCaps: caps(3) },
  })
  const { factions } = mergeEdition(facts(boyz), texts('ability', ''), {
    boyz: ({ composition }) => {
      composition!.sharedCaps = caps(2)
    },
  })
  expect(factions[0]?.units[0]?.composition?.sharedCaps).toEqual([caps(2)[1]])
})

test('a rule that only an optional weapon has comes with that weapon', () => {
  const beam = { ...weapon('Beam'), keywords: ['Conversion'] }
  const arms = [option('Beam', { weapons: [beam] }), option('Drone', { weapons: [weapon('Gun')] })]
  const knight = (fixed: WeaponProfile[]) =>
    sheet('Knight', {
      abilities: [
        { name: 'Conversion', description: '' },
        { name: 'Drone', description: '' },
        { name: 'Stalk', description: 'For a model with a Gun: it can move again.' },
      ],
      composition: unit([model('Knight', [group('Arm', arms)], { fixedWeapons: fixed })]),
    })
  const merged = (fixed: WeaponProfile[]) =>
    mergeEdition(facts(knight(fixed)), texts('ability', ''), {}).factions[0]?.units[0]
  expect(merged([])).toMatchObject({
    abilities: Array(3).fill({ wargearConditional: true }),
    composition: {
      models: [
        {
          weaponGroups: [
            { options: [{ grantsAbility: ['Conversion'] }, { grantsAbility: ['Drone', 'Stalk'] }] },
          ],
        },
      ],
    },
  })
  expect(merged([beam])?.abilities[0]).toEqual({ name: 'Conversion', description: '' })
})

test.each([
  ['This unit has the Deep Strike ability.', 'Deep Strike'],
  ["Models in the bearer's unit have Feel No Pain 6+.", 'Feel No Pain 6+'],
  ['The bearer has one more gun, and its unit has the Infiltrators ability.', 'Infiltrators'],
  ["Models in the bearer's unit have Feel No Pain 6+ against mortal wounds.", undefined],
  ['The bearer has the Deep Strike ability.', undefined],
])('an ability that wargear gives to its unit is found in "%s"', (text, given) => {
  const chutes = option('Chutes', { grantsAbility: ['Chutes'] })
  const squad = sheet('Squad', {
    abilities: [{ name: 'Chutes', description: '', wargearConditional: true }],
    composition: unit([model('Trooper', [group('Gear', [chutes])])]),
  })
  const told = texts('ability', `## Chutes\n${text}\n`)
  const merged = mergeEdition(facts(squad), told, {}).factions[0]?.units[0]
  expect(merged?.abilities[1]?.name).toBe(given)
  expect(merged?.composition?.models[0]?.weaponGroups[0]?.options[0]?.grantsAbility).toEqual(
    given ? ['Chutes', given] : ['Chutes'],
  )
})

test('a missing rule text is reported and left empty, and a text’s keyword “Vyper” becomes “Vypers” as printed on the datasheet', () => {
  const none = mergeEdition(facts(sheet('Vypers')), texts('detachment', ''), {})
  expect(none.factions[0]?.detachments?.[0]?.rules?.[0]?.description).toBe('')
  expect(none.untold.get('orks')).toEqual(['War Horde: Waaagh'])
  const told = texts('detachment', '# War Horde\n## Waaagh\n{"appliesTo":{"keywords":["Vyper"]}}\nGo.\n')
  const rule = mergeEdition(facts(sheet('Vypers')), told, {}).factions[0]?.detachments?.[0]?.rules?.[0]
  expect(rule).toMatchObject({ description: 'Go.', appliesTo: { keywords: ['Vypers'] } })
  const both = texts(
    'detachment',
    '# War Horde\n## Waaagh\n{"appliesTo":{"keywords":["Eldar Infantry Vyper"]}}\nGo.\n',
  )
  const units = sheet('Vypers', { cardFactionKeywords: ['Eldar'] })
  expect(mergeEdition(facts(units), both, {}).factions[0]?.detachments?.[0]?.rules?.[0]?.appliesTo).toEqual({
    anyOf: [{ allKeywords: ['Infantry', 'Vypers'] }],
  })
})

test('a stratagem for units with Deadly Demise is only offered to those', () => {
  const tank = (name: string, ...ruleRefs: string[]) => sheet(name, { keywords: ['Vehicle'], ruleRefs })
  const told = texts(
    'stratagem',
    `# War Horde
## Boom
cost: 1
when: Any phase, just after one of your ORKS VEHICLE models with Deadly Demise is destroyed.
target: That ORKS VEHICLE model.
effect: It goes off.`,
  )
  const army = facts(tank('Trukk', 'Deadly Demise D3'), tank('Gunz'), sheet('Boyz'))
  expect(mergeEdition(army, told, {}).factions[0]?.detachments?.[0]?.stratagems?.[0]?.appliesTo).toEqual({
    keywords: ['Vehicle'],
    excludeUnits: ['Gunz'],
  })
})

test.each<[string, Partial<Faction>, string]>([
  ['an unknown faction', { id: 'squats' }, 'the app knows no faction "squats"'],
  ['doubled ids', { units: [sheet('Boyz'), sheet('Boyz')] }, 'orks: two units with the id "boyz"'],
  [
    'a Leader of an unknown unit',
    { units: [sheet('Boss', { attachTo: ['Gits'] })] },
    'orks: Boss: leads "Gits", which no faction has',
  ],
  [
    'a model without a statline',
    {
      units: [
        sheet('Boyz', {
          composition: { singleModel: true, models: [{ name: 'Boy', fixedWeapons: [], weaponGroups: [] }] },
        }),
      ],
    },
    'orks: Boyz: Boy has no statline "Boy"',
  ],
  [
    'default options that exceed their group’s limit',
    {
      units: [
        sheet('Boyz', {
          statlines: [{ label: 'Boy', M: '6"', T: '5', Sv: '5+', W: '1', Ld: '7+', OC: '2', base: '' }],
          composition: {
            singleModel: true,
            models: [
              {
                name: 'Boy',
                fixedWeapons: [],
                weaponGroups: [
                  {
                    name: 'Guns',
                    kind: 'multi',
                    max: 1,
                    defaults: ['A', 'A'],
                    options: [{ name: 'A', weapons: [] }],
                  },
                ],
              },
            ],
          },
        }),
      ],
    },
    'orks: Boyz: Boy at size 1: comes with [["A",2]], keeps [["A",1]]',
  ],
  [
    'an upgrade for a whole unit that doesn’t say for which units',
    { detachments: [{ name: 'D', upgrades: [{ name: 'U', onUnit: true }] }] },
    'orks: D, U: a card for a whole unit says not for which',
  ],
  [
    'an Enhancement that no unit can take',
    {
      units: [sheet('Boyz')],
      detachments: [{ name: 'D', enhancements: [{ name: 'E', restrictedTo: ['grot -boyz'] }] }],
    },
    'orks: D, E: nobody is "grot -boyz"',
  ],
])('the data check finds %s', (_, part, breach) => {
  const faction: Faction = {
    id: 'orks',
    name: 'Orks',
    edition: '11e',
    hasDatasheets: true,
    units: [],
    ...part,
  }
  expect(checkEdition([faction]).filter((line) => !/^the faction/.test(line))).toContain(breach)
})
