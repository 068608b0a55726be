import { describe, expect, test } from 'vitest'
import { copiedWordSequence, lostValues, textFormatFaults } from './checkTexts'
import { indexTexts, parseTexts, type TextEntry } from './texts'

const file = (folder: string, kind: TextEntry['kind'], text: string) =>
  parseTexts(text, { file: `${folder}/${kind}.txt`, folder, kind })

const only = (faction: string, kind: 'enhancement' | 'detachment', text: string) =>
  indexTexts(file(faction, kind, `# Host\n## Card\n${text}`)).textFor({
    faction,
    kind,
    owner: 'Host',
    name: 'Card',
  })?.fields

describe('looking up a text', () => {
  const texts = indexTexts([
    ...file('orks', 'ability', "## Dok's Toolz; Mad Dok\n\n@ Painboy\nOwn.\n## Transport\nFor any."),
    ...file('all', 'ability', '## Transport\n@ Trukk\nFor Trukks.\n## Hover\nShared.'),
  ])
  test.each([
    ['a name with another apostrophe and letter case', 'Painboy', 'DOK’S TOOLZ', 'Own.'],
    ['another owner gets no text', 'Nobz', 'Mad Dok', undefined],
    [
      'a text for the owner comes before one in the faction’s own folder',
      'Trukk',
      'Transport',
      'For Trukks.',
    ],
    ['without a text for the owner, the faction’s own folder comes first', 'Wagon', 'Transport', 'For any.'],
    ['a text that all factions share', 'Wagon', 'Hover', 'Shared.'],
  ])('a text is looked up by name, owner and folder: %s', (_, owner, name, text) => {
    expect(texts.textFor({ faction: 'orks', kind: 'ability', owner, name })?.text).toBe(text)
  })
})

test.each([
  [
    'CAPTAIN/LIEUTENANT model only (excluding GRAVIS and EPIC HERO models). More.',
    'captain -gravis -epic_hero/lieutenant -gravis -epic_hero',
    undefined,
  ],
  ['INFANTRY model with a Storm Shield only.', 'infantry +storm shield', undefined],
  ["T'AU EMPIRE VEHICLE unit only.", 't au empire vehicle', true],
])('the models or units that can take an Enhancement are read from "%s"', (text, clause, onUnit) => {
  expect(only('orks', 'enhancement', text)).toEqual({ restrictedTo: [clause], ...(onUnit && { onUnit }) })
})

test.each([
  [
    'A 4+ invulnerable save protects the equipped model.',
    { grants: [{ name: 'Invulnerable Save 4+', description: '' }] },
  ],
  [
    'Add 2" to the Move characteristic of models in the equipped model\'s unit.',
    { statMods: [{ statDelta: { M: 2 }, unitWide: true }] },
  ],
  [
    'Improve the Leadership characteristic of the equipped model by 1.',
    { statMods: [{ statDelta: { Ld: -1 } }] },
  ],
  [
    'Melee attacks made by the equipped model have +1 S and +1 AP.',
    { statMods: [{ weaponDelta: { s: 1, ap: -1 }, weaponScope: { kind: 'melee' } }] },
  ],
  [
    "The equipped model's melee weapons have +1 S, +1 AP and +1 D. After a Charge move they have +2 S instead.",
    { statMods: [{ weaponDelta: { s: 1, ap: -1, d: 1 }, weaponScope: { kind: 'melee' } }] },
  ],
  [
    'While the equipped model leads a unit, ranged attacks made by that unit have +1 to Hit rolls.',
    {
      statMods: [
        { weaponDelta: { skill: -1 }, weaponScope: { kind: 'ranged' }, unitWide: true, whenLeading: true },
      ],
    },
  ],
  [
    'While the equipped model leads a unit, attacks made by NOB models in that unit have +1 to Hit rolls.',
    {
      statMods: [
        {
          weaponDelta: { skill: -1 },
          unitScope: { keywords: ['Nob'] },
          unitWide: true,
          whenLeading: true,
        },
      ],
    },
  ],
  ['Melee attacks made by the equipped model have +1 S if it charged.', {}],
])('the unconditional changes by an Enhancement are read from "%s"', (text, fields) => {
  expect(only('orks', 'enhancement', text)).toEqual(fields)
})

test.each([
  [
    'Ranged attacks made by friendly INFANTRY/MOUNTED units have [ASSAULT].',
    { appliesTo: { keywords: ['Infantry', 'Mounted'] } },
  ],
  ['Attacks made by friendly ORKS units have [LANCE].', {}],
  [
    'Friendly TOMB BLADES units have the Deep Strike ability.',
    { appliesTo: { keywords: ['Tomb Blades'] }, grants: [{ name: 'Deep Strike', description: '' }] },
  ],
])('the units affected by a detachment rule are read from "%s"', (text, fields) => {
  expect(only('orks', 'detachment', text)).toEqual(fields)
})

test('a rule for a Chapter’s own units doesn’t apply to the common units of its army', () => {
  const text = 'Attacks made by friendly SPACE WOLVES units have [LANCE].'
  expect(only('space-wolves', 'detachment', text)).toEqual({ appliesTo: { keywords: ['Space Wolves'] } })
})

test('a stratagem for units that were aboard a TRANSPORT doesn’t apply to the TRANSPORT itself', () => {
  const target = 'One ORKS unit from your army that disembarked from a TRANSPORT this turn.'
  const text = `# Speedwaaagh\n## OUT\ncost: 1\nwhen: Fight phase.\ntarget: ${target}\neffect: Go.`
  const [stratagem] = indexTexts(file('orks', 'stratagem', text)).stratagemsFor({
    faction: 'orks',
    detachment: 'Speedwaaagh',
  })
  expect(stratagem?.appliesTo).toEqual({ excludeKeywords: ['Transport'] })
})

test('a stratagem’s target becomes its scope, and its line breaks are kept', () => {
  const entries = file(
    'orks',
    'stratagem',
    '# War Horde\n## GO\ncost: 2\nturn: your\nwhen: Fight phase.\ntarget: One ORKS INFANTRY unit, plus one friendly ORKS TRANSPORT unit.\neffect: Choose.\nA: one.\nB: two.',
  )
  expect(indexTexts(entries).stratagemsFor({ faction: 'orks', detachment: 'War Horde' })).toEqual([
    {
      name: 'GO',
      cost: 2,
      category: 'War Horde',
      turn: 'your',
      when: 'Fight phase.',
      target: 'One ORKS INFANTRY unit, plus one friendly ORKS TRANSPORT unit.',
      effect: 'Choose.\nA: one.\nB: two.',
      appliesTo: { keywords: ['Infantry'] },
      alongside: { keywords: ['Transport'] },
    },
  ])
})

test.each([
  ['Ranged attacks have [Assault].', 1],
  ['Once per battle, it can roar. Until the end of the phase, attacks have +1 S.', 1],
  ['Attacks made by INFANTRY units have [ASSAULT] and [LANCE].', 0],
])('the text check counts the formatting faults in: %s', (text, faults) => {
  expect(textFormatFaults({ kind: 'ability', text } as TextEntry)).toHaveLength(faults)
})

test('the text check finds a sentence copied from a source, but ignores standard phrases of the rules', () => {
  const known = new Set([
    'the warriors march on through fire and blood',
    'add 1 to the toughness characteristic of models',
  ])
  expect(copiedWordSequence('So the warriors march on through fire and blood.', known)).toBeDefined()
  expect(
    copiedWordSequence('Add 1 to the Toughness characteristic of models in that unit.', known),
  ).toBeUndefined()
})

test('the text check finds values in the source’s wording that are missing from our text', () => {
  expect(
    lostValues(
      'Within 12", on a 4+, it suffers D3+3 mortal wounds.',
      'Within 12", it suffers D3 mortal wounds.',
    ),
  ).toEqual(['4+', 'D3+3'])
})
