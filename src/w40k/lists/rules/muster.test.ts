/*
 * Checks how a unit's keywords are derived, from reading a sentence of rules text up to the full
 * set that a unit has in its list. The first tests call the readers of text and wargear directly
 * with hand-made datasheets. Others stub a faction, build a list and go through
 * `musteredKeywords`, where attachment, chosen keywords, Enhancements and detachment rules come
 * together. The order of the expected keywords matters, since `toEqual` compares arrays by
 * position.
 */
import { expect, test } from 'vitest'
import { group, model, option, unit } from '@/w40k/data/testing'
import { chosenKeyword, missingKeywordChoice, rosterDatasheet } from './chosenKeyword'
import {
  equippedKeyword,
  fieldedModelKeywords,
  keywordChangesIn,
  modelKeywordRows,
  unitAsCarried,
} from './grants/carriedKeywords'
import { mismatchedLeaders, musteredKeywords } from './muster'
import { army, sheet, stubFaction } from './testing'

// Only lasting changes count. Being on the battlefield is no real condition, so Fly is read there,
// while "leading a unit" and "once per battle" yield nothing. Keywords come out in title case, as
// FLY becomes Fly.
test.each([
  ['The bearer has the Fly and Jump Pack keywords.', { gains: ['Fly', 'Jump Pack'], losses: [] }],
  ['Shoots. It has the FLY keyword while it is on the battlefield.', { gains: ['Fly'], losses: [] }],
  ['While this model is leading a unit, it has the Fly keyword.', { gains: [], losses: [] }],
  [
    'This model loses the Infantry keyword and gains the Half-track keyword.',
    { gains: ['Half-Track'], losses: ['Infantry'] },
  ],
  ['Once per battle, the bearer gains the Fly keyword.', { gains: [], losses: [] }],
])('the keywords that a text gives or removes are read from "%s"', (text, changes) => {
  expect(keywordChangesIn(text)).toEqual(changes)
})

test('a character’s own keywords change while it is attached to the kind of unit that its datasheet names', () => {
  const text =
    'While this model is attached to a MOUNTED unit, it has the MOUNTED keyword and loses the INFANTRY keyword.'
  stubFaction('space-marines', {
    units: [sheet('Rider', ['Mounted']), sheet('Squad', ['Infantry']), sheet('Hero', ['Infantry'], {}, text)],
  })
  // The Hero comes first in the list, so `units[0]` is the attached character and not its host.
  const keywordsBeside = (host: string) => {
    const list = army([{ uid: 'Hero', attachedToUid: host }, host])
    return musteredKeywords(list, list.units[0]!).keywords
  }
  // Beside the Mounted Rider the Hero both gains Mounted and loses Infantry. Beside the Squad the
  // condition fails and its printed keywords stay.
  expect([keywordsBeside('Rider'), keywordsBeside('Squad')]).toEqual([['Mounted'], ['Infantry']])
})

const LOSES = 'The bearer loses the Infantry keyword.'
/**
 * One Sergeant and at least four Marines. The flag decides whether the Marines keep Infantry while
 * the Sergeant loses it.
 */
const squad = (sergeantOnly: boolean) => {
  const heavy = [{ name: 'Heavy Frame', text: LOSES }]
  return sheet('Squad', ['Infantry'], {
    composition: unit([
      model('Sergeant', [], { min: 1, max: 1, fixedAbilities: heavy }),
      model('Marine', [], { min: 4, fill: true, fixedAbilities: sergeantOnly ? undefined : heavy }),
    ]),
  })
}

test('a unit loses a keyword only if every model loses it', () => {
  // Both calls pass no saved picks, so the result rests on the default makeup.
  expect(unitAsCarried(squad(true), undefined, 0).keywords).toEqual(['Infantry'])
  expect(unitAsCarried(squad(false), undefined, 0).keywords).toEqual([])
})

test('picked options give their keywords, including those from an ability of the same name', () => {
  // The option is called "1 Jump Pack (light)" and the ability "Jump Pack", so the number and the
  // brackets must be disregarded to link them. The ability then gives Fly, and `addKeyword` gives
  // Jump Pack.
  const jumper = sheet('Jumper', ['Infantry'], {
    abilities: [{ name: 'Jump Pack', description: 'The bearer has the Fly keyword.' }],
    composition: unit(
      [
        model('Jumper', [
          group('Back', [option('none'), option('1 Jump Pack (light)', { addKeyword: 'Jump Pack' })]),
        ]),
      ],
      { singleModel: true },
    ),
    pricing: [{ models: 1, points: 50 }],
  })
  const comp = { counts: { Jumper: 1 }, weapons: { Jumper: { '1 Jump Pack (light)': 1 } } }
  expect(unitAsCarried(jumper, comp, 0).keywords).toEqual(['Infantry', 'Fly', 'Jump Pack'])
  // `toBe` requires the very same object: a unit that gains and loses nothing isn't copied.
  expect(unitAsCarried(jumper, undefined, 0)).toBe(jumper)
  const marked = sheet('Prince', [], {
    composition: unit([
      model('Prince', [
        group('Mark', [option('A', { confersKeyword: 'Khorne' }), option('B', { confersKeyword: 'Nurgle' })]),
      ]),
    ]),
  })
  // Without saved picks the first option of the group counts as equipped, hence Khorne.
  expect(equippedKeyword(marked, undefined)).toBe('Khorne')
  expect(equippedKeyword(marked, { counts: {}, weapons: { Prince: { B: 1 } } })).toBe('Nurgle')
})

test('keywords of single models are told apart from those of the whole unit', () => {
  const rows = [
    { keyword: 'Psyker', models: ['Seer'] },
    { keyword: 'Frame', models: ['Squad'] },
  ]
  // The datasheet is called Squad, so the Frame row speaks of the whole unit, while Seer is
  // neither the unit nor one of its models.
  const mixed = { ...squad(true), modelKeywords: rows }
  expect(fieldedModelKeywords(mixed, undefined, 0)).toEqual(['Frame'])
  expect(modelKeywordRows(mixed)).toEqual([rows[0]])
  // Here Seer is the name of the unit and also of one model beside an Acolyte, so its row is kept
  // as a row for single models. The Squad row no longer names the unit and is kept as well.
  const named = { ...mixed, name: 'Seer', composition: unit([model('Seer', []), model('Acolyte', [])]) }
  expect(modelKeywordRows(named)).toEqual(rows)
})

test('a detachment can make its units choose a keyword', () => {
  // The units cover the outcomes of the choice: free, already decided by a printed KHORNE, limited
  // by `barred`, and not concerned for lack of Infantry.
  stubFaction('space-marines', {
    units: [
      sheet('Chosen', ['Infantry']),
      sheet('Lord', ['Infantry', 'Character']),
      sheet('Berzerkers', ['Infantry', 'KHORNE']),
      sheet('Witch', ['Infantry', 'Psyker']),
      sheet('Tank', ['Vehicle']),
    ],
    detachments: [
      {
        name: 'Marks',
        musterKeyword: {
          name: 'Mark',
          options: ['Khorne', 'Nurgle'],
          units: ['Infantry'],
          barred: { Khorne: ['Psyker'] },
          leadersShare: true,
        },
        rules: [
          {
            name: 'R',
            description: '',
            keywordGrants: [{ keyword: 'Battleline', subjects: ['Nurgle Chosen'] }],
          },
        ],
        enhancements: [{ name: 'Wings', grantsKeywords: ['Fly'] }],
      },
    ],
  })
  // "nurgle" is saved in lower case on purpose, and is expected back in the spelling of the
  // option.
  const list = army(
    [
      { uid: 'Chosen', keywordChoice: 'nurgle', enhancementName: 'Wings' },
      { uid: 'Lord', keywordChoice: 'Khorne', attachedToUid: 'Chosen' },
      'Berzerkers',
      'Witch',
      'Tank',
    ],
    { detachmentNames: ['Marks'] },
  )
  const options = list.units.map((entry) => rosterDatasheet(list, entry)?.keywordChoice?.options)
  // Berzerkers have Khorne already and Tank isn't Infantry, so neither gets a choice. Witch is a
  // Psyker, which bars Khorne and leaves Nurgle.
  expect(options).toEqual([['Khorne', 'Nurgle'], ['Khorne', 'Nurgle'], undefined, ['Nurgle'], undefined])
  expect(chosenKeyword(list, list.units[0]!)).toBe('Nurgle')
  // Only Witch has a choice open. Berzerkers and Tank have no choice to miss.
  const missing = list.units.filter((entry) => missingKeywordChoice(rosterDatasheet(list, entry), entry))
  expect(missing.map((entry) => entry.uid)).toEqual(['Witch'])
  expect(mismatchedLeaders(list)).toMatchObject([{ name: 'Mark', leaderHas: 'Khorne', squadHas: 'Nurgle' }])
  // Battleline is granted to "Nurgle Chosen", so it appears only if the chosen mark is applied
  // before the detachment's grants are matched.
  expect(musteredKeywords(list, list.units[0]!)).toEqual({
    keywords: ['Infantry', 'Nurgle', 'Fly', 'Battleline'],
    gained: ['Nurgle', 'Fly', 'Battleline'],
    lost: [],
  })
})
