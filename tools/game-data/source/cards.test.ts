/*
 * Checks how raw card data becomes the notation of our own texts. Most tests merge a few fields
 * into one minimal datasheet, pass it through `printedFaction` and compare a single part of the
 * resulting sheet. The first test goes through a real JSON file instead, because picking the
 * language happens while the file is parsed. The cases share no state, so their order doesn't
 * matter.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { plainText, printedFaction, readEnglishJson } from './cards'

/**
 * `more` is spread last and replaces whole top-level fields: passing `abilities` discards the
 * default object instead of merging into it. Lists left out here, such as `rangedWeapons`, have to
 * be read as empty.
 */
const sheet = (more: object) => ({
  name: 'Overlord',
  factions: ['Necrons'],
  keywords: ['Infantry'],
  stats: [{ name: 'Overlord', m: '5"', t: '5', sv: '2+', w: '6', ld: '6+', oc: '1' }],
  abilities: {},
  composition: ['**1 Overlord – EPIC HERO**'],
  ...more,
})

const read = (more: object) =>
  printedFaction({ name: 'Necrons', datasheets: [sheet(more)] }, 'necrons.json').sheets[0]!

test('only the English text of a card in several languages is read, and bullet points within a line are separated by semicolons', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'cards-')), 'necrons.json')
  const card = sheet({
    name: { en: 'Overlord', de: 'Hochlord' },
    composition: [{ en: '**1 Overlord – EPIC HERO**' }],
    wargear: [{ en: 'This model can be equipped with one of the following:  ◦ 1 axe ◦ 1 spear' }],
  })
  // The null is deliberate input: the reviver in `readEnglishJson` turns null into undefined,
  // which drops the key before `optional(text)` sees it.
  writeFileSync(file, JSON.stringify({ name: 'Necrons', parent_name: null, datasheets: [card] }))
  // The third argument marks a codex, which by default also turns on `withKits`; without it the
  // sheet has no `kit`.
  expect(printedFaction(readEnglishJson(file), file, true).sheets[0]).toMatchObject({
    name: 'Overlord',
    kit: {
      composition: ['1 Overlord'],
      wargear: ['This model can be equipped with one of the following: 1 axe; 1 spear'],
    },
  })
})

test('a card is converted to the formatting of our own texts', () => {
  // The curly apostrophe and the non-breaking hyphen aren't among `plainText`'s own replacements,
  // so this input also covers `normalizedSpelling`.
  const marked =
    '▪ <k>Necrons/Canoptek</k> units’ attacks have **[ASSAULT]**.<ul><li>On a 4‑5: **+1** to <b>hit rolls</b>.</li></ul>'
  expect(plainText(marked)).toBe(
    "• NECRONS/CANOPTEK units' attacks have [ASSAULT].\n• On a 4-5: +1 to hit rolls.",
  )
})

test('rules in all boxes of a card become abilities, with the names that datasheets use', () => {
  // "Damaged 4" is dropped only because a `damaged` box is present. Of the composition lines, only
  // the one starting with an asterisk and a space counts as a footnote.
  const { abilities } = read({
    abilities: {
      core: [{ name: 'Deep Strike' }, { name: 'Damaged 4' }],
      other: [{ name: 'Phaeron', description: 'Fear.', isAura: true, isPsychic: true }],
      primarch: [{ name: 'Triarch', abilities: [{ name: 'March', description: 'Go.' }] }],
      damaged: { range: '1‑4 WOUNDS REMAINING', description: 'Hurt.' },
    },
    transport: 'Ten models.',
    composition: ['**1 Overlord**', '**2 Scarabs***', '* *Scarabs take no room.*'],
  })
  expect(abilities.map(({ name, text }) => `${name}: ${text}`)).toEqual([
    'Deep Strike: ',
    'Phaeron (Aura, Psychic): Fear.',
    'March: Go.',
    'Damaged: 1-4 Wounds Remaining: Hurt.',
    'Transport: Ten models.',
    'Unit Composition: Scarabs take no room.',
  ])
})

test('“Staff – ranged” and “Staff – melee” both become “Staff”, but a weapon with several profiles keeps their full names', () => {
  const weapon = (...names: string[]) => {
    const figures = {
      range: '12"',
      attacks: '1',
      skill: '3+',
      strength: '4',
      ap: '0',
      damage: '1',
      keywords: [],
    }
    return { profiles: names.map((name) => ({ name, ...figures })) }
  }
  const { weapons } = read({
    rangedWeapons: [weapon('Staff – ranged'), weapon('Gauntlets – close', 'Gauntlets – ranged')],
    meleeWeapons: [weapon('Staff – melee')],
  })
  // Ranged rows come before melee rows, and equal names aren't merged, so "Staff" appears twice.
  expect(weapons.map(({ name }) => name)).toEqual([
    'Staff',
    '➤ Gauntlets - close',
    '➤ Gauntlets - ranged',
    'Staff',
  ])
})

test('a Hunter profile states its targets, but the standard profile of the weapon doesn’t', () => {
  const figures = { range: 'Melee', attacks: '3', skill: '3+', strength: '7', ap: '-2', damage: '2' }
  const profile = (name: string) => ({ name, ...figures, keywords: ['CLEAVE 1'] })
  const { weapons } = read({
    meleeWeapons: [{ profiles: [profile('Hammer – Standard'), profile('Hammer – Hunter')] }],
  })
  expect(weapons.map(({ keywords }) => keywords)).toEqual([
    ['Cleave 1'],
    ['Cleave 1', 'Hunter: Monster/Vehicle'],
  ])
})

// A save inside `info` is added only if it differs from `value`: 4+ beside 5+ gives two saves.
test.each([
  [{ value: '5+' }, '5+'],
  [{ value: '5+', info: '*Against ranged attacks only*' }, '5+ against ranged attacks'],
  [{ value: '5+', info: '*4+ against melee attacks only*' }, '5+, and 4+ against melee attacks'],
])('the invulnerable save is read from %o', (invul, told) => {
  expect(read({ abilities: { invul } }).invulnerable).toBe(told)
})

// Numbers within an alternative are added up, 1 + 4 and 1 + 9, while "OR" starts a new count.
// Without skipping "equipped with" lines, "2 Ministorum" would make Fraye's unit 3 models. A line
// without a number falls back to 1.
test.each([
  [['**1 Tactical Sergeant**', '**4‑9 Marines**'], 5, 10],
  [['1 Spanner and 4 Burna Boyz', 'OR', '2 Spanners and 8 Burna Boyz'], 5, 10],
  [['**1 Fraye**', 'This model is equipped with: 2 heavy bolters, 2 Ministorum heavy flamers'], 1, 1],
  [['Logan Grimnar – EPIC HERO'], 1, 1],
])('the unit’s size is read from %j', (composition, min, max) => {
  expect(read({ composition }).size).toEqual({ min, max })
})

test('a file in an unknown format is rejected, and the error names the place', () => {
  expect(() => read({ stats: [{ name: 'Overlord', m: 5 }] })).toThrow(
    'necrons.json.datasheets[0].stats[0].m: no text',
  )
})
