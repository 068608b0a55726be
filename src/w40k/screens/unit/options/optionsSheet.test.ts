/*
 * Checks the wording of the options sheet by building small datasheets and comparing the English
 * texts. The helpers at the top fill in every required field with a neutral value, so that a case
 * states only what matters to it. Most cases use a squad with a unit size of 5, and its blocks are
 * flattened to a plain list of statements. The later tests look at the lineup, the starting kit
 * and the limits shared between choices.
 */
import { expect, test } from 'vitest'
import type {
  OptionChoice,
  OptionModel,
  OptionSlot,
  WargearOptionsView,
} from '@/w40k/datasheets/derived/options/records'
import { sharedAt } from './choices'
import { optionsSheet } from './optionsSheet'

/**
 * A default choice also starts with one copy, unless the case overrides `startsWith`.
 */
const choice = (label: string, more: Partial<OptionChoice> = {}): OptionChoice => ({
  label,
  count: 1,
  weapons: [label],
  isDefault: false,
  startsWith: more.isDefault ? 1 : 0,
  limits: [],
  limitIsPool: false,
  shared: [],
  alsoReplaces: [],
  rulesOut: [],
  grants: [],
  notes: [],
  ...more,
})
const held = (label: string, more?: Partial<OptionChoice>) => choice(label, { isDefault: true, ...more })
const slot = (choices: OptionChoice[], more: Partial<OptionSlot> = {}): OptionSlot => ({
  title: 'Weapon',
  pick: 'one',
  min: 1,
  max: 1,
  choices,
  pools: [],
  ...more,
})
const kit = (name: string, count = 1) => ({ name, count, weapons: [name] })
const model = (name: string, more: Partial<OptionModel> = {}): OptionModel => ({
  model: name,
  min: 1,
  max: 1,
  bySize: [],
  always: [],
  shared: [],
  slots: [],
  fill: false,
  optional: false,
  starts: [],
  ...more,
})
const view = (models: OptionModel[], more: Partial<WargearOptionsView> = {}): WargearOptionsView => ({
  models,
  extras: [],
  sizes: [{ models: 5 }, { models: 10 }],
  single: false,
  ...more,
})
/**
 * The filling model of a squad whose sizes are 5 and 10. Its rows of 4 and 9 leave room for one
 * other model, and as there is a row for both sizes, the general bounds aren't used.
 */
const squad = (slots: OptionSlot[], more: Partial<OptionModel> = {}) =>
  model('Marine', { fill: true, min: 4, max: 9, bySize: [bounds(5, 4), bounds(10, 9)], slots, ...more })
/**
 * With two arguments the number is fixed; a third argument of 0 makes the model optional in
 * number, as in bounds(10, 1, 0).
 */
const bounds = (models: number, max: number, min = max) => ({ models, min, max })
/**
 * The same limit at both sizes, so that a case doesn't depend on the size chosen.
 */
const two = [
  { models: 5, max: 2 },
  { models: 10, max: 2 },
]
/**
 * The text only has to be present, since an empty allowance would mean that nothing can be taken
 * twice. The number in the sentence comes from `bySize`.
 */
const allowance = (choices: string[]) => ({ allowance: '2 per unit', bySize: two, choices })

const statements = (models: OptionModel[], size = 5, more?: Partial<WargearOptionsView>) =>
  optionsSheet(view(models, more), size).blocks.flatMap((block) => block.statements)

const PISTOL = held('Bolt Pistol', { points: 5 })

// Each row holds the name of the case, the models, changes to the view and the expected sentence.
// Limits decide the subject: a pool that covers every swap gives "Up to 2 models", while separate
// limits leave the sentence without a number. In the Sergeant's case the tighter maximum of 1 at
// size 5 replaces the slot's 2, so "up to" disappears. In the last one, Pistol and Sword less the
// reopened Pistol leaves Sword.
test.each<[string, OptionModel[], Partial<WargearOptionsView>, string]>([
  [
    'a single model, whose pistol has a price',
    [model('Captain', { slots: [slot([PISTOL, choice('Sword'), choice('Axe')])] })],
    { single: true },
    'Swap Bolt Pistol (+5 pts) for one of',
  ],
  [
    'every model of a squad',
    [squad([slot([held('Boltgun'), choice('Sword')])])],
    {},
    'Any model can swap Boltgun for',
  ],
  [
    'choices that share one limit',
    [
      squad([
        slot([held('Boltgun'), choice('Melta'), choice('Plasma')], {
          pools: [allowance(['Melta', 'Plasma'])],
        }),
      ]),
    ],
    {},
    'Up to 2 models can swap Boltgun for one of',
  ],
  [
    'choices that each have a limit of their own',
    [squad([slot([held('Boltgun'), choice('Melta', { limits: two })])])],
    {},
    'Swap Boltgun for',
  ],
  [
    'a slot that may stay empty',
    [squad([slot([choice('Banner')], { pick: 'optional', min: 0 })])],
    {},
    'Any model can add',
  ],
  [
    'a slot that holds several',
    [squad([slot([held('Missile'), choice('Flare')], { pick: 'upTo', min: 0, max: 2 })])],
    {},
    'Each model can add up to 2 of (starts with Missile)',
  ],
  [
    'a slot that holds several, in a unit whose size allows only one',
    [
      model('Sergeant', {
        slots: [slot([choice('Token')], { pick: 'upTo', min: 0, max: 2, tighter: [{ models: 5, max: 1 }] })],
      }),
    ],
    {},
    'Can add',
  ],
  [
    'a choice that replaces only one of two weapons',
    [
      squad([
        slot([
          held('Pistol and Sword', { weapons: ['Pistol', 'Sword'] }),
          choice('Axe', { reopens: [{ name: 'Pistol', count: 1, weapons: ['Pistol'] }] }),
        ]),
      ]),
    ],
    {},
    'Any model can swap Sword for',
  ],
])('the sentence above the wargear choices says who can swap or add what: %s', (_, models, more, lead) => {
  // Only the first statement counts. A sheet without statements gives undefined here, which fails
  // against the expected text.
  expect(statements(models, 5, more)[0]?.lead).toBe(lead)
})

test('a shared limit is stated only once, in the sentence or in a note', () => {
  const covered = squad([slot([held('Boltgun'), choice('Melta')], { pools: [allowance(['Melta'])] })])
  expect(statements([covered])[0]?.notes).toEqual([])
  // The Axe lies outside the pool, so "up to 2 models" would be wrong for it. The sentence
  // therefore speaks of any model, and the limit moves to a note.
  const partly = squad([
    slot([held('Boltgun'), choice('Melta'), choice('Axe')], { pools: [allowance(['Melta'])] }),
  ])
  expect(statements([partly])[0]).toMatchObject({
    lead: 'Any model can swap Boltgun for one of',
    notes: ['No more than 2 in total across Melta'],
  })
})

// Both optional models have a row for size 10 only, so size 5 gives them a maximum of 0. The
// Gunner stays a model of its own, while the variant has a fold and takes the Marine's place, so
// it becomes a statement of the Marine.
test('a model that only larger units can have is listed, but dimmed', () => {
  const gunner = model('Gunner', { optional: true, min: 0, max: 1, bySize: [bounds(10, 1, 0)] })
  const variant = model('Marine with Melta', {
    optional: true,
    min: 0,
    max: 2,
    bySize: [bounds(10, 2, 0)],
    inPlaceOf: 'Marine',
    fold: { removed: [kit('Boltgun')], added: [kit('Melta')] },
    always: [{ name: 'Melta', points: 10 }],
  })
  const sheet = optionsSheet(view([squad([]), gunner, variant]), 5)
  expect(sheet.lineup).toEqual([
    { count: '4', model: 'Marine', unavailable: false },
    { count: 'No', model: 'Gunner', note: 'only in a unit of 10', unavailable: true },
  ])
  // The Gunner has no slots and no shared limits, so it gets no block. The Marine's block isn't
  // dimmed, only the statement for the larger unit.
  expect(sheet.blocks).toMatchObject([
    {
      model: 'Marine',
      statements: [
        {
          lead: 'In a unit of 10: up to 2 models can swap Boltgun for',
          choices: [{ label: 'Melta', points: 10 }],
          unavailable: true,
        },
      ],
    },
  ])
})

// The Sergeant's kit is one item that names two weapons, the Marine's is two items in another
// order and case. They still form one group, worded as the filling model has it and without names.
test('models that start with the same kit share a line, however it is written', () => {
  const kits = (sergeant: string[]) =>
    optionsSheet(
      view([
        model('Sergeant', { starts: sergeant.map((name) => kit(name)) }),
        squad([], { starts: [kit('Bolt pistol'), kit('Chainsword')] }),
      ]),
      5,
    ).kit.map(({ who, items }) => [who, items])
  expect(kits(['Chainsword and bolt pistol'])).toEqual([[undefined, 'Bolt pistol, Chainsword']])
  expect(kits(['Power fist'])).toEqual([
    ['Sergeant', 'Power fist'],
    ['Marine', 'Bolt pistol, Chainsword'],
  ])
})

test('a shared limit of 0 means that the choice isn’t available', () => {
  // The cast allows a limit with only the fields that matter here; the missing `oneSlot` counts as
  // false.
  const limit = { withShown: ['Melta'], allowance: 3, bySize: [{ models: 3, max: 0 }] }
  // Size 3 has a row of 0, which beats the allowance. Size 5 has no row, so the allowance of 3
  // applies.
  const told = [3, 5].map((size) => sharedAt(limit as never, size, false))
  expect(told).toEqual(['not at this size', 'no more than 3 in total with Melta'])
})
