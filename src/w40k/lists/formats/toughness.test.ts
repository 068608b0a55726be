/*
 * Checks which Toughness a unit ends up with in a built list and which rules are credited for
 * raising it. A stub faction supplies one squad and several characters that can join it, each
 * passing on its bonus in a different way. The tests build small lists from these and read the
 * results for squad and character. The last test also hands a datasheet straight to the function
 * that reads printed values.
 */
import { expect, test } from 'vitest'
import type { DatasheetAbility } from '@/w40k/data/records'
import { model, unit } from '@/w40k/data/testing'
import type { RosterUnit } from '../records'
import { army, sheet, stubFaction } from '../rules/testing'
import { builtToughness, printedToughness } from './toughness'

const profile = (T: string, ref = false) => ({
  label: 'P',
  M: '',
  T,
  Sv: '',
  W: '',
  Ld: '',
  OC: '',
  base: '',
  ref,
})
const tough = (name: string, T: string, ...abilities: DatasheetAbility[]) =>
  sheet(name, ['Character'], {
    attachTo: ['Squad'],
    pricing: [{ models: 1, points: 50 }],
    statlines: [profile(T)],
    composition: unit([model(name, [], { fill: true })]),
    abilities,
  })
/**
 * The bonus stands only in the sentence, with no structured modifier beside it, so the wording
 * matters: "models" includes the leader, "bodyguard models" leaves it out.
 */
const adds = (name: string, models: string, more: Partial<DatasheetAbility> = {}) => ({
  name,
  description: `While this model leads a unit, add 1 to the Toughness characteristic of ${models} in that unit.`,
  ...more,
})

// The squad's '4*' checks that only the digits are read, which gives 4. Of the three Enhancements,
// only Hide raises `T`; Wings changes another characteristic and Rot lowers it.
stubFaction('space-marines', {
  units: [
    tough('Squad', '4*'),
    tough('Smith', '4', adds('Iron Skin', 'models')),
    tough('Guardian', '4', adds('Shield Wall', 'bodyguard models')),
    tough('Porter', '4', adds('Mantle', 'models', { wargearConditional: true })),
    tough('Saint', '4', { name: 'Aura', description: 'This unit has +1 T.' }),
  ],
  detachments: [
    {
      name: 'D',
      enhancements: [
        { name: 'Hide', statMods: [{ statDelta: { T: 1 }, unitWide: true }] },
        { name: 'Wings', statMods: [{ statDelta: { M: 1 }, unitWide: true }] },
        { name: 'Rot', statMods: [{ statDelta: { T: -1 }, unitWide: true }] },
      ],
    },
  ],
})

/** The Toughness of the squad and then of the character attached to it, each with what raised it. */
function readings(leader: string, fields: Partial<RosterUnit> = {}) {
  // The list holds the leader before the squad, so a copy is reversed to read the squad first
  // without reordering the list itself.
  const list = army([{ uid: leader, attachedToUid: 'Squad', ...fields }, 'Squad'], { detachmentNames: ['D'] })
  return [...list.units].reverse().map((entry) => {
    const { built, sources } = builtToughness(list, entry)
    return [built, ...sources]
  })
}

// In the expected rows, [5, 'Iron Skin'] is a built Toughness of 5 and its one source, while [4]
// is the printed value without any. Porter's own rule gives nothing, so with Hide the 5 can come
// only from the Enhancement.
test.each<[string, string, Partial<RosterUnit>, unknown[]]>([
  [
    'a leader’s rule for its unit also applies to the leader',
    'Smith',
    {},
    [
      [5, 'Iron Skin'],
      [5, 'Iron Skin'],
    ],
  ],
  ['a rule for bodyguard models leaves the leader out', 'Guardian', {}, [[5, 'Shield Wall'], [4]]],
  ['wargear that is not carried gives nothing', 'Porter', {}, [[4], [4]]],
  [
    'an Enhancement for the whole unit',
    'Porter',
    { enhancementName: 'Hide' },
    [
      [5, 'Hide'],
      [5, 'Hide'],
    ],
  ],
  [
    'only rules that change Toughness are named',
    'Smith',
    { enhancementName: 'Wings' },
    [
      [5, 'Iron Skin'],
      [5, 'Iron Skin'],
    ],
  ],
  ['a lower Toughness counts as printed', 'Porter', { enhancementName: 'Rot' }, [[4], [4]]],
])(
  'the Toughness of a squad and its leader includes their bonuses, and the rules that give these are named: %s',
  (_, leader, fields, expected) => {
    expect(readings(leader, fields)).toEqual(expected)
  },
)

test('a character that isn’t attached to a unit doesn’t get the Toughness bonus that it gives to one', () => {
  const list = army(['Saint'])
  expect(builtToughness(list, list.units[0]!)).toEqual({ printed: 4, built: 4, sources: [] })
})

// No unit of the stub faction is called Gone, so there is no datasheet to read. In the second
// check, 12 is skipped for its `ref` and '-' has no digits and counts as 0, which leaves 5 as the
// highest.
test('a unit without a datasheet has Toughness 0, and profiles shown for reference don’t count', () => {
  const list = army(['Gone'])
  expect(builtToughness(list, list.units[0]!)).toEqual({ printed: 0, built: 0, sources: [] })
  expect(
    printedToughness(sheet('X', [], { statlines: [profile('5'), profile('12', true), profile('-')] })),
  ).toBe(5)
})
