import { expect, test } from 'vitest'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { army, sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { unitStatusInList } from '@/w40k/lists/rules/unitStatusInList'
import { attachmentOf } from './attachment'
import { datasheetInList } from './sheet'
import { unitRowContent } from './unitRowContent'

const character = ['Character', 'Infantry']
const leads = { attachTo: ['Squad', 'Veterans'] }

stubFaction('space-marines', {
  units: [
    sheet('Squad', ['Infantry']),
    sheet('Veterans', ['Infantry']),
    sheet('Captain', character, leads),
    sheet('Lieutenant', character, leads),
    sheet('Medic', character, { ...leads, support: true }),
    sheet('Outcast', character, {}, 'This model cannot be your Warlord.'),
    sheet('Tank', ['Vehicle', 'War Dog']),
    sheet('Dreadnought', ['Vehicle', 'Walker']),
  ],
})

const find = (roster: Roster, uid: string) => roster.units.find((unit) => unit.uid === uid) as RosterUnit
const to = (uid: string, target: string, more: Partial<RosterUnit> = {}) => ({
  uid,
  attachedToUid: target,
  ...more,
})

test.each<[string, Roster, string, object]>([
  [
    'a squad with a leader refuses a second one and says why',
    army(['Squad', 'Veterans', to('Captain', 'Squad'), 'Lieutenant']),
    'Lieutenant',
    {
      options: ['Veterans'],
      refused: [
        'Squad already holds a Leader (Captain). A unit takes one Leader and one Support, and this one is a Leader.',
      ],
    },
  ],
  [
    'a squad that would have two Enhancements is refused because of them',
    army([
      'Squad',
      'Veterans',
      to('Captain', 'Squad', { enhancementName: 'Relic' }),
      { uid: 'Medic', enhancementName: 'Banner' },
    ]),
    'Medic',
    {
      options: ['Veterans'],
      refused: [
        'Squad would then hold more than one Enhancement (Relic on Captain, Banner on Medic). An attached unit can hold only one, so take one off and this unit can join.',
      ],
    },
  ],
  [
    'if all squads are full, they are named, with the reason for the first',
    army(['Squad', to('Medic', 'Squad'), { uid: 'm2', unitId: 'Medic', name: 'Medic' }]),
    'm2',
    {
      options: [],
      full: ['Squad'],
      why: 'Squad already holds a Support (Medic). A unit takes one Leader and one Support, and this one is a Support.',
    },
  ],
  [
    'without any squad, the player is told what to add',
    army(['Captain', 'Tank']),
    'Captain',
    { options: [], full: [], advice: 'No eligible unit in this list yet. Add one of: Squad, Veterans' },
  ],
])(
  'the player is shown which squads a unit can join, and why not the others: %s',
  (_, roster, uid, expected) => {
    const model = attachmentOf(roster, find(roster, uid))
    expect({
      options: model.bgOptions.map(({ name }) => name),
      refused: model.bgRefused.map(({ why }) => why),
      full: model.bgFullNames,
      why: model.bgFullWhy,
      advice: model.bgAdvice,
    }).toEqual({ refused: [], full: [], why: undefined, advice: undefined, ...expected })
  },
)

test('an attached unit can leave, even if there is no unit that it could lead', () => {
  const roster = army(['Squad', to('Tank', 'Squad')])
  const { attacher, attachedBg, bgOptions } = attachmentOf(roster, find(roster, 'Tank'))
  expect([attacher, attachedBg?.uid, bgOptions]).toEqual([true, 'Squad', []])
})

test('squads of one kind are told apart by their nicknames and the units attached to them', () => {
  const twin = (uid: string, more: Partial<RosterUnit> = {}) => ({
    uid,
    unitId: 'Squad',
    name: 'Squad',
    ...more,
  })
  const roster = army([twin('a'), twin('b', { nickname: 'Old Guard' }), to('Medic', 'a'), 'Captain'])
  expect(attachmentOf(roster, find(roster, 'Captain')).bgOptions.map(({ weapons }) => weapons)).toEqual([
    ['Supported by Medic'],
    ['Old Guard'],
  ])
})

const tanks = (marked: number, more: Partial<Roster> = {}) =>
  army(
    Array.from({ length: 4 }, (_, at) => ({
      uid: `t${at}`,
      unitId: 'Tank',
      name: 'Tank',
      ...(at < marked && { characterUpgrade: true }),
    })),
    { detachmentNames: ['Houndpack Lance'], ...more },
  )

test.each<[string, Roster, string, object]>([
  ['a tank may become a Character', tanks(2), 't3', { canBecomeCharacter: true, cuCount: 2, cuAtCap: false }],
  ['a fourth tank may not', tanks(3), 't3', { canBecomeCharacter: true, cuCap: 3, cuAtCap: true }],
  [
    'a tank that is a Character can stop being one',
    tanks(3),
    't0',
    { characterUpgradeOn: true, cuAtCap: false },
  ],
  ['Open Play has no limit', tanks(3, { openPlay: true }), 't3', { cuAtCap: false }],
  ['a tank that is a Character can be the Warlord', tanks(1), 't0', { canBeWarlord: true }],
  [
    'a datasheet can rule out that its unit is the Warlord',
    army(['Outcast']),
    'Outcast',
    { canBeWarlord: false, warlordBanReason: 'Ability 1' },
  ],
  [
    'an ally from another faction is never the Warlord',
    army([{ uid: 'h', unitId: 'hunta-rig', alliedFactionId: 'orks' }]),
    'h',
    { plainAlly: true, canBeWarlord: false },
  ],
  ['a unit without a datasheet can be neither', army(['Gone']), 'Gone', { canBeWarlord: false }],
])('a unit can become Character or Warlord only if the rules allow it: %s', (_, roster, uid, expected) => {
  expect(unitStatusInList(roster, find(roster, uid))).toMatchObject(expected)
})

test('a unit’s row stays the same when another unit is added to the list', () => {
  const before = army(['Squad', to('Captain', 'Squad'), 'Tank'])
  const after = { ...before, units: [...before.units, find(army(['Veterans']), 'Veterans')] }
  const squad = find(before, 'Squad')
  expect(unitRowContent(after, squad)).toEqual(unitRowContent(before, squad))
  expect(unitRowContent(after, squad).relations).toBe('Led by\n↳ Captain')
})

stubFaction('orks', {
  units: [
    sheet(
      'Mob',
      ['Infantry', 'Mob'],
      {},
      'Models in this unit run.',
      'If a model from your army can be attached to a Gang unit, it can instead be attached to this unit.',
    ),
    sheet('Boss', [...character, 'Boss'], {
      attachTo: ['Mob'],
      abilities: [
        { name: 'Shout', description: 'Once per battle, this unit can fight twice.' },
        {
          name: 'Kunnin',
          description:
            'While this model is leading a unit, weapons equipped by models in that unit have the [LETHAL HITS] ability.',
        },
        { name: 'Chief', description: 'If this model is your Warlord, you gain 1CP once per battle.' },
        { name: 'Deep Strike', description: '' },
      ],
    }),
  ],
})

test('units that are attached to each other show what each brings to the other', () => {
  const roster = army(['Mob', to('Boss', 'Mob')], { factionId: 'orks' })
  const [mob, boss] = ['Mob', 'Boss'].map((uid) => find(roster, uid)) as [RosterUnit, RosterUnit]
  expect(unitRowContent(roster, boss).relations).toBe('Ability\n↳ Shout')
  expect(unitRowContent(roster, mob).relations).toBe('Unit ability\n↳ Ability 1')
  expect(datasheetInList(roster, mob)).toMatchObject({
    grantedKeywords: [{ keyword: 'Lethal Hits', source: 'Kunnin', from: 'Boss' }],
    keywords: ['Infantry', 'Mob'],
    attachedKeywords: ['Character', 'Boss'],
  })
})
