/*
 * Checks how weapon and rule names become display text, comparing exact strings, spaces included.
 * The functions under test keep no language state, so nothing is installed or reset here. Row
 * labels build on arrow removal, the split at a spaced dash and title case, so changing one of
 * those helpers can fail several tables.
 */
import { expect, test } from 'vitest'
import {
  cleanWeaponName,
  optionOrder,
  optionProfileLabel,
  ruleTitle,
  titleCaseWeapon,
  weaponProfileLabel,
  weaponProfileStrip,
} from './naming'

test('arrow marks before a weapon’s name are removed, those within the name stay', () => {
  expect(cleanWeaponName(' ▸► Plasma ➤ pistol ')).toBe('Plasma ➤ pistol')
})

// Only first letters are raised, so "HAMMER" stays, while a small word after the first is lowered.
// A lone arrow cleans to nothing and doesn't count as the first word, hence "The" after it.
// Splitting at single spaces preserves double ones.
test.each([
  ['auto boltstorm gauntlets & fragstorm launcher', 'Auto Boltstorm Gauntlets & Fragstorm Launcher'],
  ['twin-linked  heavy bolter', 'Twin-Linked  Heavy Bolter'],
  ['HAMMER OF WRATH', 'HAMMER of WRATH'],
  ['a lance', 'A Lance'],
  ['➤ the wailing doom', '➤ The Wailing Doom'],
])('the weapon name "%s" is title-cased', (name, title) => {
  expect(titleCaseWeapon(name)).toBe(title)
})

// The dash needs blanks on both sides, and only the first such dash splits the name.
test.each([
  ['➤ Flamestorm Gauntlets - Close Quarters', 'Close Quarters'],
  ['Plasma pistol – supercharge', 'Supercharge'],
  ['Melta - short - long', 'Short - Long'],
  ['Bolt-action', undefined],
  ['Melta -', undefined],
])('the name "%s" gives the label of its profile, if it has one', (name, label) => {
  expect(weaponProfileLabel(name)).toBe(label)
})

// Rows with different base names show their whole names. If the base is shared and has no suffix,
// the kind decides, and a missing kind gives "Ranged".
test.each([
  [['Boltgun'], [undefined]],
  [
    ['➤ Plasma pistol - standard', '➤ Plasma pistol - supercharge'],
    ['Standard', 'Supercharge'],
  ],
  [
    ['Guardian spear', 'guardian spear'],
    ['Ranged', 'Ranged'],
  ],
  [
    ['boltgun', 'chainsword'],
    ['Boltgun', 'Chainsword'],
  ],
])('the weapon rows of an option are labelled by what distinguishes them: %s', (names, labels) => {
  const weapons = names.map((name) => ({ name }))
  expect(weapons.map((weapon) => optionProfileLabel(weapons, weapon))).toEqual(labels)
})

// A missing kind counts as melee here. A blank follows the label only if the value starts with a
// letter: "A D6", but "A3".
test.each([
  [
    { kind: 'ranged', range: '18"', a: '3', skill: '3+', s: '5', ap: '-1', d: '1' },
    '18"  A3  BS3+  S5  AP-1  D1',
  ],
  [
    { kind: 'melee', a: 'D6', skill: 'N/A', s: '8', ap: '-2', d: 'D3+1' },
    'Melee  A D6  WS N/A  S8  AP-2  D D3+1',
  ],
  [{ range: '', a: '2', skill: '', s: '4', ap: '0', d: '1' }, 'Melee  A2  S4  AP0  D1'],
  [{ kind: 'ranged', range: '', a: '1' }, 'A1'],
] as const)('a weapon’s profile is written on one line, without empty values: %o', (weapon, strip) => {
  expect(weaponProfileStrip(weapon)).toBe(strip)
})

// "2xAxe" has no blank after its "x", so it is a plain name with count 1. The three bolt pistols
// tie regardless of case, then sort by counts 1, 2, 3.
test('options sort by name, then count', () => {
  const names = ['3 × bolt pistol', '2xAxe', '2x Bolt pistol', 'Chainsword', 'Bolt pistol']
  const sorted = names.map((name) => ({ name })).sort(optionOrder)
  expect(sorted.map((option) => option.name)).toEqual([
    '2xAxe',
    'Bolt pistol',
    '2x Bolt pistol',
    '3 × bolt pistol',
    'Chainsword',
  ])
})

// Parenthesised words are skipped without ending the "at start" state, so "(Aura) of" gives "Of".
// "2+" does end it, though it has no letters.
test.each([
  ['oath of moment', 'Oath of Moment'],
  ['DEADLY DEMISE D3', 'DEADLY DEMISE D3'],
  ['lord of the skies: the end', 'Lord of the Skies: The End'],
  ['waaagh! da jump', 'Waaagh! Da Jump'],
  ['shock-assault', 'Shock-Assault'],
  ['Shock-assault', 'Shock-assault'],
  ['rapid ingress (core): of the', 'Rapid Ingress (core): of the'],
  ['(Aura) of  doom', '(Aura) Of  Doom'],
  ['2+ of “élan”', '2+ of “Élan”'],
])('the rule name "%s" is title-cased', (name, title) => {
  expect(ruleTitle(name)).toBe(title)
})
