/*
 * Checks how saves are read from ability texts, which of them a profile shows, and which ones
 * wargear or attached units add. The first two tables feed rows to the readers and expect a text
 * such as "4+*", where the star marks a save with a limit. The later tests use a squad of Troopers
 * and Sergeants, or small literal rows, to compare a unit's own save with one from elsewhere. They
 * share only the helpers that build rows and sheets, so their order doesn't matter.
 */
import { expect, test } from 'vitest'
import type { Datasheet } from '@/w40k/data/records'
import { model, unit } from '@/w40k/data/testing'
import { sheet } from '@/w40k/lists/rules/testing'
import { invulnHolders, profileInvuln, repeatsInvulnCell } from './modelSaves'
import { bearerInvulnRow, betterSaveRows, wargearInvulnRow } from './saveRows'
import { type AbilityText, fnpFromRows, invulnFromRows, savesFromAttachedUnit } from './saves'

/**
 * The default name "Ward" is no save name, so the value has to come from a sentence in the
 * description.
 */
const row = (description: string, name = 'Ward', tag?: string): AbilityText => ({ name, description, tag })
/**
 * The name alone marks the row as a save, so a bare "4+" is enough as its description.
 */
const named = (description: string, tag?: string) => row(description, 'Invulnerable Save', tag)

// Rows named after the save win over sentences, even over a better one: the 5+ row beats the 3+
// sentence. Between two named rows with a 5+, the one without a limit wins. A conditional word
// such as "while" ends the reading of that description, so the sentence after it is ignored, and
// tagged rows aren't searched for sentences.
test.each<[string, AbilityText[], string | undefined]>([
  ['its own row', [named('4+')], '4+'],
  ['a limited row', [named('4+ against ranged attacks.')], '4+*'],
  ['the best of its own rows', [named('5+ against ranged attacks.'), row('', 'Invulnerable Save 5+')], '5+'],
  ['a row before a better sentence', [row('This unit has a 3+ invulnerable save.'), named('5+')], '5+'],
  ['a sentence', [row('Models in this unit have a 5+ invulnerable save.')], '5+'],
  ['a limited sentence', [row('• This model has a 4+ invulnerable save against melee attacks.')], '4+*'],
  [
    'a sentence after a condition',
    [row('Run while you can. This unit has a 5+ invulnerable save.')],
    undefined,
  ],
  [
    'the sentence of a tagged row',
    [row('This unit has a 5+ invulnerable save.', 'Ward', 'Leader')],
    undefined,
  ],
])('the invulnerable save is read from the rows of a sheet: %s', (_, rows, value) => {
  expect(invulnFromRows(rows)).toBe(value)
})

// Unlike invulnerable saves, a named Feel No Pain without a limit wins over a better one with a
// limit: 6+ is expected although a psychic 4+ stands before it. A limit at the front of the
// sentence earns the star just as one at its end does.
test.each<[string, AbilityText[], string | undefined]>([
  ['the name of the row', [row('', 'Feel No Pain 5+')], '5+'],
  [
    'the one that always holds',
    [
      row('Models in that unit have it against psychic attacks.', 'Feel No Pain 4+'),
      row('', 'Feel No Pain 6+'),
    ],
    '6+',
  ],
  [
    'the unlimited one of two',
    [
      row('Models in this unit have the Feel No Pain 6+ ability against mortal wounds.'),
      row('This unit has Feel No Pain 6+.'),
    ],
    '6+',
  ],
  ['a limit in front', [row('Against psychic attacks, this model has Feel No Pain 4+.')], '4+*'],
])('Feel No Pain is read from the rows of a sheet: %s', (_, rows, value) => {
  expect(fnpFromRows(rows)).toBe(value)
})

/**
 * Only the label and `InvSv` matter to these tests, so the other characteristics stay empty.
 */
const line = (label: string, InvSv?: string) => ({
  label,
  M: '',
  T: '',
  Sv: '',
  W: '',
  Ld: '',
  OC: '',
  base: '',
  InvSv,
})
/**
 * `more` is spread last, so a test can replace the composition as well as add statlines and
 * abilities.
 */
const squad = (more: Partial<Datasheet>) =>
  sheet('Squad', [], { composition: unit([model('Trooper'), model('Sergeant')]), ...more })

test('a save for certain models is shown only on their rows', () => {
  const text = '4+. Only the Sergeants have it.'
  // The plural "Sergeants" still finds the model type, and the names come back in lower case.
  expect(invulnHolders(text, ['Trooper', 'Sergeant'])).toEqual(new Set(['sergeant']))
  expect(invulnHolders('All models other than the Sergeant.', ['Trooper', 'Sergeant'])).toEqual(
    new Set(['trooper']),
  )
  // A model name inside a longer word is no match. The result is then null, not an empty set.
  expect(invulnHolders('Only a Supersergeant.', ['Trooper', 'Sergeant'])).toBeNull()
  const data = squad({ statlines: [line('Trooper'), line('Sergeant')], abilities: [named(text)] })
  // The sheet's value is "4+*" because the word "Only" counts as a limit. The Sergeant keeps it,
  // and the Trooper's row shows nothing.
  const shown = (label: string) => profileInvuln({ label, models: { [label]: 1 } }, data, '4+*')
  expect([shown('Sergeant'), shown('Trooper')]).toEqual(['4+*', undefined])
})

test('a profile shows its own printed invulnerable save, or else the one of the datasheet', () => {
  const data = squad({ statlines: [line('Trooper'), line('Sergeant', '4+')] })
  const shown = (label: string, sheetValue?: string, inv?: string) =>
    profileInvuln({ label, inv }, data, sheetValue)
  // The Sergeant's printed 4+ stands even when the sheet has a 5+, while the Trooper, with nothing
  // printed, falls back to that 5+. "Troopers" has neither and stays undefined.
  expect([shown('Troopers'), shown('Sergeant'), shown('Trooper', '5+'), shown('Sergeant', '5+')]).toEqual([
    undefined,
    '4+',
    '5+',
    '4+',
  ])
  // A save from the models' own wargear, passed as `inv`, shows in place of the printed 4+.
  expect(shown('Sergeant', undefined, '3+')).toBe('3+')
})

test('an ability that only repeats the invulnerable save among the characteristics is recognised, so that it can be hidden', () => {
  const plain = named('Models in this unit have a 4+ invulnerable save.')
  expect(repeatsInvulnCell(plain, [plain])).toBe(true)
  const limited = named('4+ against ranged attacks.')
  expect(repeatsInvulnCell(limited, [limited])).toBe(false)
  // Beside an unlimited 3+ the plain 4+ tells the reader nothing more and can be hidden. Beside a
  // 3+ against ranged attacks it must stay, since it is what holds in melee.
  const better = [named('3+'), named('3+ against ranged attacks.')].map((row) =>
    repeatsInvulnCell(plain, [plain, row]),
  )
  expect(better).toEqual([true, false])
  // The same rule applies when the better save comes from wargear.
  const worn = ['', ' against ranged attacks'].map((limit) =>
    repeatsInvulnCell(plain, [plain, named(`The bearer has a 3+ invulnerable save${limit}.`, 'Wargear')]),
  )
  expect(worn).toEqual([true, false])
  expect(repeatsInvulnCell(plain, [plain, row('', 'Invulnerable Save 3+', 'Leader')])).toBe(true)
  const gear = named('The bearer has a 4+ invulnerable save.', 'Wargear')
  expect(repeatsInvulnCell(gear, [gear])).toBe(true)
})

test('wargear gives the unit a save if it protects all models', () => {
  const shield = { name: 'Shield', count: 1, text: 'The bearer has a 4+ invulnerable save.' }
  const banner = {
    name: 'Banner',
    count: 1,
    text: "A 5+ invulnerable save protects every model in the bearer's unit.",
  }
  // The callback returns the same number for every item name, so `bearers` stands for the carriers
  // of whichever item is tested.
  const given = (gear: (typeof shield)[], size: number, bearers: number, innate: AbilityText[] = []) =>
    wargearInvulnRow(gear, innate, size, () => bearers)?.description
  // With two shields among three models one model is unprotected, so the unit gets no row; the
  // third shield changes that.
  expect(given([shield], 3, 2)).toBeUndefined()
  expect(given([shield], 3, 3)).toBe(shield.text)
  // One banner is enough, because its text covers every model in the unit.
  expect(given([banner], 3, 1)).toBe(banner.text)
  const field = {
    name: 'Field',
    count: 1,
    text: 'This unit has a 4+ invulnerable save against ranged attacks.',
  }
  expect(given([field], 3, 1)).toBe(field.text)
  // An equal innate save blocks the row, and a worse one lets it through.
  expect(given([banner], 3, 1, [named('5+')])).toBeUndefined()
  expect(given([banner], 3, 1, [named('6+')])).toBe(banner.text)
  // Here the save is an ability of the datasheet, and the ability's name is what the carriers are
  // counted by.
  expect(bearerInvulnRow([row(shield.text)], () => 3, 3)?.description).toBe(shield.text)
  expect(bearerInvulnRow([row(shield.text)], () => 2, 3)).toBeUndefined()
})

test('attached characters add the saves that are better than the unit’s own', () => {
  const own = [named('5+'), row('', 'Feel No Pain 6+')]
  // Passing a text makes the save a limited one. Without it the text is "x", which must not appear
  // in the result.
  const fnp = (value: number, text?: string) => ({
    save: 'fnp' as const,
    value,
    qualified: text !== undefined,
    text: text ?? 'x',
  })
  const names = (saves: Parameters<typeof betterSaveRows>[0], rows = own) =>
    betterSaveRows(saves, rows, 'Leader').map(({ name, description }) => `${name}|${description}`)
  expect(names([{ save: 'invuln', value: 4, text: 'x' }])).toEqual(['Invulnerable Save 4+|'])
  // The given 5+ only equals the unit's own, so no row is added.
  expect(names([{ save: 'invuln', value: 5, text: 'x' }])).toEqual([])
  // The unlimited 5+ beats the own 6+ and comes first. The psychic 4+ beats that 5+ and keeps its
  // text, while the mortal 5+ doesn't and is left out.
  expect(names([fnp(5), fnp(4, 'Psychic'), fnp(5, 'Mortal')])).toEqual([
    'Feel No Pain 5+|',
    'Feel No Pain 4+|Psychic',
  ])
  // The unit's better 4+ is limited to mortal wounds, so an unlimited 5+ is still worth a row.
  const limited = [row('This unit has Feel No Pain 4+ against mortal wounds.')]
  expect(names([fnp(5)], limited)).toEqual(['Feel No Pain 5+|'])
})

test.each([
  ['A CRYPTEK model in the same unit as this one has Feel No Pain 4+.', [4]],
  ['OFFICER models in the same unit as this model have Feel No Pain 4+.', []],
  ['A CHARACTER model that leads this unit has Feel No Pain 5+.', [5]],
  ["A 5+ invulnerable save protects every model in the bearer's unit.", [5]],
])(
  'a save for other models in the attached unit goes only to those that the datasheet names: %s',
  (description, saves) => {
    // The giver's abilities are the second argument; the keywords in the first belong to the unit
    // that receives the save. "OFFICER" isn't among them, so that case yields nothing, and the
    // last text needs no keyword because it covers every model.
    const guard = { abilities: [{ name: 'Bodyguard', description }] }
    const found = savesFromAttachedUnit({ keywords: ['Character', 'Cryptek'] }, guard)
    expect(found.map(({ value }) => value)).toEqual(saves)
  },
)
