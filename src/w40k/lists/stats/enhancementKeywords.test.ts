/*
 * Specifies which weapon keywords an Enhancement's text grants permanently, and to which weapons
 * and models. Each row pairs a text with the expected StatMods, leaving out the source that the
 * test adds. Further tests cover caching and the capitals of keywords.
 */
import { expect, test } from 'vitest'
import type { StatMod } from '@/w40k/data/records'
import { enhancementKeywordMods } from './enhancementKeywords'
import { weaponKeywordCase } from './weaponSubjects'

/**
 * `as const` keeps 'melee' as a literal type, so that the spread fits StatMod.
 */
const melee = { weaponScope: { kind: 'melee' } } as const
const lance = { weaponKeywords: ['Lance'] }
const unitWide = true
const whenLeading = true

// An empty list means that the text grants nothing permanent: it depends on a target or a charge,
// offers a choice with "Or", or says "their" without naming a unit that is led. Otherwise the
// wording sets the scope. A weapon's name gives `names`, a type such as pistol gives `keywords`,
// and "other ranged weapons" after melta weapons gives ranged without melta. A bearer plus the
// WARRIOR models of its unit needs two StatMods, since only the second is unit-wide.
test.each<[string, StatMod[]]>([
  [
    'CAPTAIN/LIEUTENANT model only (excluding GRAVIS models). Melee weapons equipped by the equipped model have [LANCE].',
    [{ ...lance, ...melee }],
  ],
  ["The equipped model's melee weapons have [LANCE] against units that can Fly.", []],
  ["Each time it charges, the equipped model's weapons have [LANCE].", []],
  [
    "The equipped model's melee weapons get +1 A and have the [LANCE] ability ([LANCE]: hits hard).",
    [{ ...lance, ...melee }],
  ],
  [
    "The equipped model's melee weapons gain: • [LANCE] • [SUSTAINED HITS D3].",
    [{ weaponKeywords: ['Lance', 'Sustained Hits D3'], ...melee }],
  ],
  ["The equipped model's melee weapons: • [LANCE]", [{ ...lance, ...melee }]],
  ["The equipped model's melee weapons gain: • [LANCE] • Or [PRECISION].", []],
  [
    "Models in the equipped model's unit run. Weapons equipped by models in the equipped model's unit have [LANCE].",
    [{ ...lance, unitWide }],
  ],
  [
    'While the equipped model leads a unit, their weapons gain [LANCE].',
    [{ ...lance, unitWide, whenLeading }],
  ],
  ['Their weapons gain [LANCE].', []],
  ['This unit can run and its melee attacks have [LANCE].', [{ ...lance, ...melee, unitWide }]],
  [
    "The equipped model's pistol weapons have [LANCE].",
    [{ ...lance, weaponScope: { keywords: ['Pistol'] } }],
  ],
  ["The equipped model's long rifle has [LANCE].", [{ ...lance, weaponScope: { names: ['long rifle'] } }]],
  [
    'The long rifles of this unit have [LANCE].',
    [{ ...lance, unitWide, weaponScope: { names: ['long rifles'] } }],
  ],
  [
    "The equipped model's Storm Axe weapon has [LANCE].",
    [{ ...lance, weaponScope: { names: ['Storm Axe'] } }],
  ],
  [
    'Ranged weapons equipped by the equipped model and the WARRIOR models in its unit have [LANCE].',
    [
      { ...lance, weaponScope: { kind: 'ranged' } },
      { ...lance, weaponScope: { kind: 'ranged' }, unitWide, unitScope: { keywords: ['Warrior'] } },
    ],
  ],
  [
    "While the equipped model leads a unit, the unit's melta weapons get +1 S and its other ranged weapons gain [LANCE].",
    [{ ...lance, weaponScope: { kind: 'ranged', withoutKeywords: ['melta'] }, unitWide, whenLeading }],
  ],
])('permanent weapon keywords are read from "%s"', (text, mods) => {
  // toEqual ignores properties that are undefined, so a scope or flag that doesn't apply may be
  // either missing or undefined.
  expect(enhancementKeywordMods({ name: 'Relic', text })).toEqual(
    mods.map((mod) => ({ source: 'Relic', ...mod })),
  )
})

test('the text of an Enhancement is parsed only once', () => {
  const item = { name: 'Relic', text: "The equipped model's weapons have [LANCE]." }
  // toBe demands the very same array, even for a copy of the item. The cache must therefore go by
  // content and not by object identity, and callers share the result, so they mustn't change it.
  expect(enhancementKeywordMods({ ...item })).toBe(enhancementKeywordMods(item))
})

test('keywords are written as datasheets print them', () => {
  // The part after a colon keeps its capitals, as in VEHICLE, and so does the dice value D3.
  expect(['TWIN-LINKED', 'sustained hits d3', 'LANCE: VEHICLE'].map(weaponKeywordCase)).toEqual([
    'Twin-Linked',
    'Sustained Hits D3',
    'Lance: VEHICLE',
  ])
})
