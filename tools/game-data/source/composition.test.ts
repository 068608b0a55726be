import { expect, test } from 'vitest'
import { clampComp } from '@/w40k/lists/loadout/clamp'
import { itemCarriersIn } from './carriers.ts'
import type { Condition, ConditionGroup, Node } from './catalogue.ts'
import {
  atLeast,
  change,
  convertUnit,
  describeModels,
  free,
  group,
  item,
  limit,
  limits,
  model,
  weapon,
} from './fixtures.ts'

const unit = (...parts: Partial<Node>[]): Node =>
  Object.assign({ id: 'unit', name: 'Squad', type: 'unit' }, ...parts)
const sergeant = model('Sergeant', limits(1, 1), { selectionEntries: [weapon('Pistol')] })
const trooper = (...parts: Partial<Node>[]) =>
  model('Trooper', { selectionEntries: [weapon('Rifle')] }, ...parts)
const gunner = (...parts: Partial<Node>[]) =>
  model('Gunner', { selectionEntries: [weapon('Cannon')] }, ...parts)
const squad = (...more: Node[]) =>
  group('4-9 Troopers', limits(4, 9), { selectionEntries: [trooper(), ...more] })

const fewerThan = (models: number): Condition[] => [
  { type: 'lessThan', value: models, childId: 'model', field: 'selections', scope: 'unit' },
]
/**
 * Met if there are too many cannons. `below(20, 3, 1)` allows 3 with fewer than 20 models, and 1 with fewer than 10.
 */
const below = (size: number, ...most: number[]): ConditionGroup => ({
  type: 'or',
  conditionGroups: most.map((value, i) => ({
    type: 'and',
    conditions: [
      ...fewerThan(size / 2 ** i),
      { type: 'greaterThan', value, childId: 'cannon', field: 'selections', scope: 'unit' },
    ],
  })),
})

test.each<[string, Node, number[], string[]]>([
  [
    'the kind of model with the highest limit fills up the unit, and the others keep their limits',
    unit({ selectionEntries: [sergeant], selectionEntryGroups: [squad(gunner(limits(0, 1)))] }),
    [5, 10],
    ['Sergeant 1-1: Pistol', 'Trooper fill: Rifle', 'Gunner 0-1: Cannon'],
  ],
  [
    'a limit that a modifier raises for larger units',
    unit({
      selectionEntries: [sergeant],
      selectionEntryGroups: [
        squad(
          gunner({
            constraints: [limit('max', 1, 'parent', 'guns')],
            modifiers: [change('guns', 2, { conditions: atLeast(10, 'model') })],
          }),
        ),
      ],
    }),
    [5, 10],
    ['Sergeant 1-1: Pistol', 'Trooper fill: Rifle', 'Gunner 0-1, 10: -2: Cannon'],
  ],
  [
    'a lower limit for small units, given as an error message',
    unit({
      selectionEntries: [sergeant],
      selectionEntryGroups: [
        squad(
          gunner({ id: 'gunner' }, limits(0, 2), {
            modifiers: [
              change('error', 'too many', {
                conditions: [
                  { type: 'lessThan', value: 10, childId: 'model', field: 'selections', scope: 'unit' },
                  { type: 'greaterThan', value: 1, childId: 'gunner', field: 'selections', scope: 'unit' },
                ],
              }),
            ],
          }),
        ),
      ],
    }),
    [5, 10],
    ['Sergeant 1-1: Pistol', 'Trooper fill: Rifle', 'Gunner 0-1, 10: -2: Cannon'],
  ],
  [
    'an error message with a rate, such as “1 per 5 models”, limits large units, too',
    unit({
      selectionEntries: [
        sergeant,
        trooper(limits(0, 9)),
        ...['Gunner', 'Veteran'].map((name) =>
          model(name, limits(0, 2), {
            selectionEntries: [
              weapon('Cannon', {
                id: 'cannon',
                modifiers: [
                  change('error', 'Max 1 cannon per 5 models', { conditionGroups: [below(10, 1)] }),
                ],
              }),
            ],
          }),
        ),
      ],
    }),
    [5, 10],
    [
      'Sergeant 1-1: Pistol',
      'Trooper fill: Rifle',
      'Gunner 0-2: Cannon',
      'Veteran 0-2: Cannon',
      'at most 1, 10: 2: Gunner, Veteran',
    ],
  ],
  [
    'an error message that limits an item of two kinds of models, for several unit sizes',
    unit({
      selectionEntries: [
        sergeant,
        trooper(limits(0, 19)),
        ...['Gunner', 'Veteran'].map((name) =>
          model(name, limits(0, 4), {
            selectionEntries: [
              weapon('Cannon', {
                id: 'cannon',
                modifiers: [change('error', 'too many', { conditionGroups: [below(20, 3, 1)] })],
              }),
            ],
          }),
        ),
      ],
    }),
    [5, 10, 20],
    [
      'Sergeant 1-1: Pistol',
      'Trooper fill: Rifle',
      'Gunner 0-4: Cannon',
      'Veteran 0-4: Cannon',
      'at most 1, 10: 3, 20: 20: Gunner, Veteran',
    ],
  ],
  [
    'wargear that only larger units can take, and more of it the larger they are',
    unit({
      selectionEntries: [sergeant, trooper(limits(4, 19))],
      selectionEntryGroups: [
        group('Hounds', {
          selectionEntries: [
            free('Hound', {
              constraints: [limit('max', 2, 'parent', 'hounds')],
              modifiers: [
                change('hounds', 1, { conditions: fewerThan(20) }),
                change('hounds', 0, { conditions: fewerThan(10) }),
              ],
            }),
          ],
        }),
      ],
    }),
    [5, 10, 20],
    ['Sergeant 1-1: Pistol, multi(Hound)', 'Trooper fill: Rifle', 'at most 0, 10: 1, 20: 2: Sergeant/Hound'],
  ],
  [
    'a minimum that drops with every gunner is ignored',
    unit({
      selectionEntries: [
        sergeant,
        trooper({
          constraints: [limit('min', 4, 'parent', 'floor'), limit('max', 9)],
          modifiers: [change('floor', 1, { type: 'decrement', conditions: atLeast(1, 'gunner') })],
        }),
        gunner({ id: 'gunner' }, limits(0, 1)),
      ],
    }),
    [5],
    ['Sergeant 1-1: Pistol', 'Trooper fill: Rifle', 'Gunner 0-1: Cannon'],
  ],
  [
    'two complete compositions become one, with counts for each size',
    unit({
      selectionEntryGroups: [
        group('Unit Composition', limits(1, 1), {
          selectionEntries: [
            item('1 Sergeant, 9 Troopers', { selectionEntries: [sergeant, trooper(limits(9, 9))] }),
            item('2 Sergeants, 18 Troopers', {
              selectionEntries: [
                model('Sergeant', limits(2, 2), { selectionEntries: [weapon('Pistol')] }),
                trooper(limits(18, 18)),
              ],
            }),
          ],
        }),
      ],
    }),
    [10, 20],
    ['Sergeant 1-1, 20: 2-2: Pistol', 'Trooper fill: Rifle'],
  ],
  [
    'a composition whose minimum drops with every gunner isn’t used for a smaller unit',
    unit({
      selectionEntryGroups: [
        group('Unit Composition', limits(1, 1), {
          selectionEntries: [1, 2].map((hounds) =>
            item(`${hounds * 6} models`, {
              selectionEntries: [
                model('Hound', limits(hounds, hounds), { selectionEntries: [weapon('Teeth')] }),
                gunner({ id: 'gunner' }, limits(0, 1)),
                trooper({
                  constraints: [limit('min', hounds * 5, 'parent', 'floor'), limit('max', hounds * 5)],
                  modifiers: [change('floor', 1, { type: 'decrement', conditions: atLeast(1, 'gunner') })],
                }),
              ],
            }),
          ),
        }),
      ],
    }),
    [6, 12],
    ['Hound 1-1, 12: 2-2: Teeth', 'Gunner 0-1: Cannon', 'Trooper fill: Rifle'],
  ],
  [
    'a limit that depends on the chosen composition',
    unit({
      selectionEntryGroups: [
        group('Troopers', limits(1, 1), {
          selectionEntries: [
            item('8 Troopers', { selectionEntries: [trooper(limits(8, 8))] }),
            item('16 Troopers', { id: 'sixteen', selectionEntries: [trooper(limits(16, 16))] }),
          ],
        }),
      ],
      selectionEntries: [
        gunner({
          constraints: [limit('min', 2, 'parent', 'few'), limit('max', 2, 'parent', 'many')],
          modifiers: ['few', 'many'].map((id) => change(id, 4, { conditions: atLeast(1, 'sixteen') })),
        }),
      ],
    }),
    [10, 20],
    ['Gunner 2-2, 20: 4-4: Cannon', 'Trooper fill: Rifle'],
  ],
  [
    'a choice between two sergeants becomes one sergeant with a choice of weapons',
    unit({
      selectionEntries: [trooper(limits(4, 4))],
      selectionEntryGroups: [
        group('Sergeant', limits(1, 1), {
          selectionEntries: [
            model('Sergeant w/ sword', { selectionEntries: [weapon('Pistol'), weapon('Sword')] }),
            model('Sergeant w/ axe', { selectionEntries: [weapon('Pistol'), weapon('Axe')] }),
          ],
        }),
      ],
    }),
    [5],
    ['Trooper fill: Rifle', 'Sergeant 1-1: Pistol, one(Sword | Axe)'],
  ],
  [
    'two models in one entry can only be taken together',
    unit({
      selectionEntryGroups: [
        group('Troopers', limits(10, 10), {
          selectionEntries: [
            trooper(),
            item('Weapons Team', limits(0, 1), {
              selectionEntries: [
                gunner(limits(1, 1)),
                model('Loader', limits(1, 1), { selectionEntries: [weapon('Pistol')] }),
              ],
            }),
          ],
        }),
      ],
    }),
    [10],
    ['Trooper fill: Rifle', 'Gunner 0-1: Cannon', 'Loader 0-1 with Gunner: Pistol'],
  ],
  [
    'a group within the unit has one limit for all its kinds of models',
    unit({
      selectionEntries: [sergeant],
      selectionEntryGroups: [
        group('Troopers', limits(9, 9), {
          selectionEntries: [trooper()],
          selectionEntryGroups: [
            group('Specialists', limits(0, 2), {
              selectionEntries: [
                gunner(limits(0, 2)),
                model('Medic', limits(0, 2), { selectionEntries: [weapon('Saw')] }),
              ],
            }),
          ],
        }),
      ],
    }),
    [10],
    [
      'Sergeant 1-1: Pistol',
      'Trooper fill: Rifle',
      'Gunner 0-2: Cannon',
      'Medic 0-2: Saw',
      'at most 2: Gunner, Medic',
    ],
  ],
  [
    'a group’s own limit is left out if the limit on its weapons is lower',
    unit({
      selectionEntries: [sergeant],
      selectionEntryGroups: [
        group('Troopers', limits(9, 9), {
          selectionEntries: [trooper()],
          selectionEntryGroups: [
            group('Specialists', limits(0, 5), {
              selectionEntries: ['Gunner', 'Veteran'].map((name) =>
                model(name, limits(0, 4), {
                  selectionEntries: [
                    weapon('Cannon', {
                      id: 'cannon',
                      constraints: [limit('min', 1), limit('max', 2, 'unit')],
                    }),
                  ],
                }),
              ),
            }),
          ],
        }),
      ],
    }),
    [10],
    [
      'Sergeant 1-1: Pistol',
      'Trooper fill: Rifle',
      'Gunner 0-4: Cannon',
      'Veteran 0-4: Cannon',
      'at most 2: Gunner, Veteran',
    ],
  ],
  [
    'of two kinds of models that exclude each other, the unit can have one',
    unit({
      selectionEntries: [
        trooper(limits(0, 5)),
        ...[
          ['Scout', 'Medic'],
          ['Medic', 'Scout'],
        ].map(([name = '', other = '']) =>
          model(name, limits(0, 1), {
            id: name,
            selectionEntries: [weapon('Pistol')],
            modifiers: [change('hidden', true, { conditions: atLeast(1, other) })],
          }),
        ),
      ],
    }),
    [5],
    ['Trooper fill: Rifle', 'Scout 0-1: Pistol', 'Medic 0-1: Pistol', 'at most 1: Scout, Medic'],
  ],
  [
    'a limit for the whole unit counts an item on every kind of model',
    unit({
      selectionEntries: [
        model('Sergeant', limits(1, 1), {
          selectionEntryGroups: [
            group('Weapon', limits(1, 1), {
              selectionEntries: [
                free('Pistol'),
                free('Melta', { id: 'melta', constraints: [limit('max', 1, 'unit')] }),
              ],
            }),
          ],
        }),
        trooper(limits(4, 9)),
        model('Gunner', limits(0, 1), {
          selectionEntries: [
            weapon('Melta', { id: 'melta', constraints: [limit('min', 1), limit('max', 1, 'unit')] }),
          ],
        }),
      ],
    }),
    [6],
    [
      'Sergeant 1-1: one(Pistol | Melta)',
      'Trooper fill: Rifle',
      'Gunner 0-1: Melta',
      'at most 1: Gunner, Sergeant/Melta',
    ],
  ],
  [
    'items that were copied with their limit each have a limit of their own',
    unit({
      id: 'squad',
      selectionEntries: [
        trooper(limits(4, 9)),
        model('Gunner', limits(0, 2), {
          selectionEntryGroups: [
            group('Weapon', limits(1, 1), {
              selectionEntries: ['Cannon', 'Melta'].map((name) =>
                free(name, { constraints: [limit('max', 1, 'squad', 'copied')] }),
              ),
            }),
          ],
        }),
      ],
    }),
    [9],
    [
      'Trooper fill: Rifle',
      'Gunner 0-2: one(Cannon | Melta)',
      'at most 1: Gunner/Cannon',
      'at most 1: Gunner/Melta',
    ],
  ],
])('the models of a unit are read: %s', (_, entry, sizes, lines) => {
  expect(describeModels(convertUnit(entry, sizes).composition)).toEqual(lines)
})

const hero = (...parts: Partial<Node>[]): Node =>
  Object.assign({ id: 'hero', name: 'Hero', type: 'model' }, ...parts)
const choice = (name: string, options: Node[], ...parts: Partial<Node>[]) =>
  group(name, limits(1, 1), { selectionEntries: options }, ...parts)

test.each<[string, Node, string]>([
  [
    'a choice begins with its default, and a group without limits is only a heading',
    hero({
      selectionEntryGroups: [
        group('Wargear', {
          selectionEntries: [weapon('Boots')],
          selectionEntryGroups: [
            choice('Gun', [free('Flamer'), free('Bolter', { id: 'bolter' })], {
              defaultSelectionEntryId: 'bolter',
            }),
          ],
        }),
      ],
    }),
    'Hero: Boots, one(Bolter | Flamer)',
  ],
  [
    'a group that requires two items has two by default',
    hero({
      selectionEntryGroups: [group('Guns', limits(2, 2), { selectionEntries: [free('Claw'), free('Saw')] })],
    }),
    'Hero: multi Claw+Claw(Claw | Saw)',
  ],
  [
    'a choice within a choice becomes one choice between all combinations',
    hero({
      selectionEntryGroups: [
        choice('Wargear', [
          item('Gun and blade', {
            selectionEntries: [weapon('Gun')],
            selectionEntryGroups: [choice('Blade', [free('Sword'), free('Axe')])],
          }),
          free('Hammer'),
        ]),
      ],
    }),
    'Hero: one(Gun and sword | Gun and axe | Hammer)',
  ],
  [
    'a choice with too many combinations stays in groups, which the other options clear',
    hero({
      selectionEntryGroups: [
        choice('Wargear', [
          item('Arms', {
            selectionEntryGroups: ['Left', 'Right'].map((side) =>
              choice(
                side,
                ['A', 'B', 'C', 'D', 'E'].map((name) => free(`${side} ${name}`)),
              ),
            ),
          }),
          free('Hammer'),
        ]),
      ],
    }),
    'Hero: one(Arms | Hammer (clears Left,Right)), one(Left A | Left B | Left C | Left D | Left E), one(Right A | Right B | Right C | Right D | Right E)',
  ],
  [
    'an item that makes another choice unavailable',
    hero({
      selectionEntries: [free('Claws', { id: 'claws' }, limits(0, 1))],
      selectionEntryGroups: [
        choice('Gun', [free('Bolter'), free('Flamer')], {
          modifiers: [change('hidden', true, { conditions: atLeast(1, 'claws') })],
        }),
      ],
    }),
    'Hero: optional(Claws (clears Gun)), one(Bolter | Flamer)',
  ],
  [
    'an item that makes another choice unnecessary',
    hero({
      selectionEntries: [free('Claws', { id: 'claws' }, limits(0, 1))],
      selectionEntryGroups: [
        group('Gun', {
          selectionEntries: [free('Bolter'), free('Flamer')],
          constraints: [limit('min', 1, 'parent', 'must'), limit('max', 1)],
          modifiers: [change('must', 0, { conditions: atLeast(1, 'claws') })],
        }),
      ],
    }),
    'Hero: optional(Claws (clears Gun)), one(Bolter | Flamer)',
  ],
  [
    'options for campaigns, the Warlord and Enhancements are left out',
    hero({
      selectionEntries: [weapon('Gun'), item('Warlord', limits(0, 1))],
      selectionEntryGroups: [
        choice('Enhancements', [free('Relic blade')]),
        choice('Crusade', [free('Scar')]),
      ],
    }),
    'Hero: Gun',
  ],
])('the wargear of a model is read: %s', (_, entry, line) => {
  expect(describeModels(convertUnit(entry, [1]).composition)).toEqual([line])
})

test('an item that a model may only have once is limited across all its groups', () => {
  const whip = { constraints: [limit('max', 1, 'model')] }
  const arms = ['Left', 'Right'].map((side) => choice(side, [free(`${side} claw`), free('Whip', whip)]))
  const { composition } = convertUnit(hero({ selectionEntryGroups: arms }), [1])
  expect(composition?.models[0]?.crossMax).toEqual({ Whip: 1 })
})

test('a linked item has its own limits and those of the link, and links hidden in this catalogue are left out', () => {
  const link = (more: Partial<Node>): Node => ({ id: 'l', targetId: 'gun', type: 'selectionEntry', ...more })
  const elsewhere = [
    { type: 'notInstanceOf', value: 1, childId: 'other', field: 'selections', scope: 'primary-catalogue' },
  ]
  const entry = hero({
    entryLinks: [
      link({ constraints: [limit('min', 1)] }),
      link({ id: 'm', modifiers: [change('hidden', true, { conditions: elsewhere })] }),
    ],
  })
  expect(describeModels(convertUnit(entry, [1], [free('Gun', { id: 'gun' })]).composition)).toEqual([
    'Hero: Gun',
  ])
})

test('prices are read for weapons inside options or carried twice, additional models, and fixed compositions', () => {
  const knight = hero({
    selectionEntryGroups: [
      choice('Arms', [
        free('Claw'),
        item('Two cannons', { selectionEntries: [free('Cannon', limits(2, 2))] }),
      ]),
    ],
  })
  expect(convertUnit(knight, [1], [], { wargear: [{ item: 'Cannon', points: 5 }] }).wargear).toEqual([
    { name: 'Two cannons', points: 10 },
  ])
  const tank = hero({ selectionEntries: [weapon('Cannon', limits(2, 2)), free('Cannon', limits(0, 1))] })
  expect(convertUnit(tank, [1], [], { wargear: [{ item: 'Cannon', points: 5 }] }).wargear).toEqual([
    { name: '2 Cannon', points: 10 },
    { name: 'Cannon', points: 5 },
  ])
  const bikes = unit({ selectionEntries: [trooper(limits(3, 6)), model('Buggy', limits(0, 1))] })
  const sheet = convertUnit(bikes, [3, 6], [], { addons: [{ name: 'Buggy', models: 1, points: 60 }] })
  expect(sheet.wargear).toEqual([{ name: 'Buggy', points: 60 }])
  expect(sheet.composition?.models[1]).toMatchObject({ beyondSize: true, min: 0, max: 1 })
  const herd = unit({ selectionEntries: [trooper(limits(10, 20)), model('Herder', limits(0, 2))] })
  const tiers = [
    { models: 10, points: 40, parts: [{ count: 10, name: 'Troopers' }] },
    {
      models: 11,
      points: 45,
      parts: [
        { count: 1, name: 'Herder' },
        { count: 10, name: 'Troopers' },
      ],
    },
  ]
  expect(convertUnit(herd, [], [], { tiers }).pricing.map((tier) => tier.counts)).toEqual([
    { Trooper: 10, Herder: 0 },
    { Trooper: 10, Herder: 1 },
  ])
})

test('a weapon has the changes from its catalogue link and its catalogue entry, and a shield can add to its bearer’s Wounds', () => {
  const figures = (rows: Record<string, string>) =>
    Object.entries(rows).map(([name, $text]) => ({ name, $text, typeId: name }))
  const pistol = {
    id: 'pistol',
    name: 'Pistol',
    typeName: 'Ranged Weapons',
    characteristics: figures({ Range: '12"', A: '1', BS: '3+', S: '4', AP: '0', D: '1', Keywords: '-' }),
  }
  const shield = {
    id: 'shield',
    name: 'Shield',
    typeName: 'Abilities',
    characteristics: figures({ Description: 'The bearer has a Wounds characteristic of 6.' }),
  }
  const line = {
    id: 'line',
    name: 'Hero',
    typeName: 'Unit',
    characteristics: figures({ M: '6"', T: '4', SV: '3+', W: '5', LD: '6+', OC: '1' }),
  }
  const entry = hero({
    profiles: [line],
    selectionEntries: [
      item('Pistol', limits(1, 1), {
        modifiers: [
          change('Keywords', 'Precision', { type: 'append', affects: 'profiles.Ranged Weapons', join: ', ' }),
        ],
        infoLinks: [
          {
            id: 'l',
            name: 'Pistol',
            targetId: 'pistol',
            type: 'profile',
            modifiers: [change('BS', '2+'), change('A', 1, { type: 'increment' })],
          },
        ],
      }),
      item('Shield', limits(0, 1), { profiles: [shield] }),
    ],
  })
  const { weapons, composition } = convertUnit(entry, [1], [item('Armoury', { profiles: [pistol] })])
  expect(weapons).toMatchObject([{ name: 'Pistol', skill: '2+', a: '2', keywords: ['Precision'] }])
  expect(composition?.models[0]?.weaponGroups[0]?.options).toMatchObject([{ name: 'Shield', addWounds: 1 }])
})

const ability = (name: string, text: string): Partial<Node> => ({
  profiles: [
    {
      id: name,
      name,
      typeName: 'Abilities',
      characteristics: [{ name: 'Description', $text: text }],
    },
  ],
})

test('an ability is marked as conditional if the unit can do without the models that have it', () => {
  const shield = ability('Shield', 'Its bearer is hard to hit.')
  const surgeon = model('Surgeon', limits(1, 1), ability('Scalpel', 'It heals.'), {
    selectionEntries: [weapon('Saw')],
  })
  const entry = unit({
    selectionEntries: [surgeon],
    selectionEntryGroups: [
      squad(
        model('Guard w/ axe', shield, { selectionEntries: [weapon('Axe')] }),
        model('Guard w/ flag', limits(0, 1), shield, { selectionEntries: [weapon('Flag')] }),
      ),
    ],
  })
  const { abilities, composition } = convertUnit(entry, [5])
  expect(abilities).toMatchObject([{ name: 'Scalpel' }, { name: 'Shield', wargearConditional: true }])
  expect(abilities[0]).not.toHaveProperty('wargearConditional')
  const bearers = composition?.models.filter((kind) => kind.fixedAbilities?.some((a) => a.name === 'Shield'))
  expect(bearers?.map((kind) => kind.name)).toEqual(['Guard w/ axe', 'Guard w/ flag'])
})

test('a copied statline gets its datasheet’s name, and one named “(ref. only)” is marked as a reference', () => {
  const line = (name: string): Node => ({
    id: name,
    name,
    typeName: 'Unit',
    characteristics: Object.entries({ M: '6"', T: '4', SV: '3+', W: '5', LD: '6+', OC: '1' }).map(
      ([key, $text]) => ({ name: key, $text }),
    ),
  })
  expect(convertUnit(hero({ profiles: [line('Villain')] }), [1]).statlines).toMatchObject([{ label: 'Hero' }])
  const { statlines } = convertUnit(hero({ profiles: [line('Servant (ref. only)'), line('Hero')] }), [1])
  expect(statlines).toMatchObject([{ label: 'Hero' }, { label: 'Servant', ref: true }])
})

test('the rule for joining a unit beside a Leader is left out for a Support', () => {
  const text =
    'You can attach this model to a unit even if one CAPTAIN model has already been attached to it.'
  const aide = hero(ability('Leader', text))
  const beside = (support: boolean) => convertUnit(aide, [1], [], { support }).attachAllowance?.alongside
  expect([beside(false), beside(true)]).toEqual([['Captain'], undefined])
})

test('wargear that the catalogue lists for the whole unit is offered to the models named on the card, and saved lists move it to them', () => {
  const entry = unit({
    selectionEntries: [sergeant, free('Flag', limits(0, 1)), free('Hound', limits(0, 1))],
    selectionEntryGroups: [
      squad(model('Trooper w/ cannon', limits(0, 1), { selectionEntries: [weapon('Cannon')] })),
    ],
  })
  const card = [
    '1 Trooper that is not equipped with a horn can be equipped with 1 flag.',
    'This unit can have 1 Hound.',
  ]
  const { composition } = convertUnit(entry, [5], [], {}, { carriersFor: () => itemCarriersIn(card) })
  expect(describeModels(composition)).toEqual([
    'Sergeant 1-1: Pistol, optional(Hound)',
    'Trooper fill: Rifle, optional(Flag)',
    'Trooper w/ cannon 0-1: Cannon, optional(Flag)',
    'at most 1: Trooper/Flag, Trooper w/ cannon/Flag',
  ])
  const saved = { counts: { Sergeant: 1, Trooper: 4 }, weapons: { Sergeant: { Flag: 1, Hound: 1 } } }
  expect(clampComp(composition!, 5, saved).weapons).toEqual({ Sergeant: { Hound: 1 }, Trooper: { Flag: 1 } })
})
