import { expect, test } from 'vitest'
import type { Detachment } from '@/w40k/data/records'
import { armyExclusions, datasheetBans, liftedMaxCopies, requiresWarlord } from './cards/cardBans'
import { subjectNamesUnit, subjectTokens } from './phrases'
import { army, sheet } from './testing'
import { armyKeywordPhrases, conferredKeywords, grantsCharacterKeyword, isCharacterUpgraded } from './warlord'

test.each([
  ['This model cannot be your Warlord.', true],
  ['It can never be selected as your Warlord.', true],
  ['It cannot, under any circumstances at all in any battle you fight, be your Warlord.', false],
  ['This model can be your Warlord.', false],
])('a text that forbids a unit to be the Warlord is recognised: "%s" (%s)', (text, warlord) => {
  expect(datasheetBans([], sheet('Lord', [], {}, 'Fights.', text), '11e')).toEqual({
    warlord,
    enhancements: false,
    ...(warlord && { reason: 'Ability 2' }),
  })
})

test('a detachment can let a model be the Warlord despite its datasheet, but not have Enhancements', () => {
  const text = 'This model cannot be your Warlord and cannot be given Enhancements.'
  const lifted = { warlord: false, enhancements: true }
  expect(datasheetBans(['Vanguard Onslaught'], sheet('Deathleaper', [], {}, text), '11e')).toEqual(lifted)
  const centura = sheet('Knight-Centura', [], {}, text)
  expect(datasheetBans(['Null Maiden Vigil'], centura, '11e')).toEqual(lifted)
  expect(datasheetBans(['Null Maiden Vigil'], centura, '10e').warlord).toBe(true)
})

test.each([
  ['Leads from the front. This model must be your Warlord.', true],
  ['If this model is not your Warlord, it must be your Warlord next.', false],
])('a text that requires a unit to be the Warlord is recognised: "%s" (%s)', (text, required) => {
  expect(requiresWarlord(sheet('Lord', [], {}, text)).required).toBe(required)
})

test.each([
  ['Your army cannot include more than one Lord A model.', { maxCopies: 1 }],
  ['Your army cannot include both Lord A and Lord B.', { notWith: ['Lord B'] }],
  [
    'Your army cannot include both Lord A and any INFANTRY units that are not ADEPTUS ASTARTES units.',
    { notWithKinds: [{ phrase: 'INFANTRY', except: 'ADEPTUS ASTARTES' }] },
  ],
  ['An army with any other PRIMARCH models cannot include it.', { notWithKinds: [{ phrase: 'PRIMARCH' }] }],
  ['This unit and DAEMON units cannot be in the same army.', { notWithKinds: [{ phrase: 'DAEMON' }] }],
  ['Your army cannot include any XENOS units.', { notWithKinds: [{ phrase: 'XENOS' }] }],
])('the units that can’t be in the same army are read from "%s"', (text, found) => {
  expect(armyExclusions(sheet('Lord A', [], {}, text))).toEqual({
    notWith: [],
    notWithKinds: [],
    reason: 'Ability 1',
    ...found,
  })
})

test('a detachment can raise a printed copy limit, but doesn’t add one', () => {
  const lift = (factionId: string, ...texts: string[]) =>
    liftedMaxCopies(
      army([], { factionId, detachmentNames: ["Serpent's Brood"] }),
      sheet('Shadowseer', [], {}, ...texts),
    )
  const one = 'Your army cannot include more than one Shadowseer.'
  expect([lift('aeldari', one), lift('aeldari'), lift('drukhari', one)]).toEqual([3, undefined, 1])
})

test('a phrase in a rule refers to a unit only if it consists of whole keywords of the unit or its army', () => {
  const tokens = subjectTokens(
    sheet('Squad', ['Infantry']),
    armyKeywordPhrases('space-marines', 'Space Marines'),
  )
  const named = ['Adeptus Astartes Infantry', 'INFANTRY', 'Astartes', ''].map((text) =>
    subjectNamesUnit(text, tokens),
  )
  expect(named).toEqual([true, true, false, false])
  const dead = subjectTokens(sheet('Incubi', ['Infantry'], { cardFactionKeywords: ['Ynnari'] }))
  expect(subjectNamesUnit('YNNARI INFANTRY', dead)).toBe(true)
})

test('detachment rules give keywords to the units that they name', () => {
  const grant = (keyword: string, more = {}) => ({ keyword, subjects: ['Warbikers'], ...more })
  const detachments: Detachment[] = [
    {
      name: 'D',
      rules: [
        {
          name: 'R',
          description: '',
          keywordGrants: [
            grant('Battleline', { ifWarlord: ['Wazdakka'] }),
            grant('Mounted'),
            grant('Fast', { excludes: ['Mounted'] }),
            grant('Loud'),
            grant('Loud'),
          ],
        },
      ],
    },
  ]
  const bikers = sheet('Warbikers', ['MOUNTED'])
  expect(conferredKeywords(detachments, bikers)).toEqual(['Loud'])
  expect(conferredKeywords(detachments, bikers, [], sheet('Wazdakka'))).toEqual(['Battleline', 'Loud'])
  // A Warlord's keyword also counts if only one model of the unit has it.
  const ride = sheet('Riders', ['Character'], { modelKeywords: [{ keyword: 'Wazdakka', models: ['Boss'] }] })
  expect(conferredKeywords(detachments, bikers, [], ride)).toEqual(['Battleline', 'Loud'])
})

test('a unit becomes a Character through its detachment once it is the Warlord', () => {
  const hunters = ['Steel Hammer']
  expect(grantsCharacterKeyword(hunters, sheet('Skimmer', ['Vehicle', 'Fly']))).toBe(false)
  const tank = sheet('Tank', ['Titanic'])
  const upgraded = (fields: object) =>
    isCharacterUpgraded(hunters, tank, army([{ uid: 'Tank', ...fields }]).units[0]!)
  expect(upgraded({})).toBe(false)
  expect(upgraded({ warlord: true })).toBe(true)
  expect(upgraded({ warlord: true, alliedFactionId: 'orks' })).toBe(false)
})
