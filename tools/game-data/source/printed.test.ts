/*
 * Checks how applyPrintedCard changes a datasheet in place to follow a printed card. The tests
 * start from one small unit and a card that differs from it in spelling, values and contents, then
 * look at what was replaced, renamed, dropped or kept. The third argument says whose card it is,
 * which decides how much of it applies.
 */
import { expect, test } from 'vitest'
import { datasheet, weapon } from '@/w40k/data/testing'
import type { PrintedSheet } from './cards'
import type { SheetFacts } from './datasheet'
import { applyPrintedCard } from './printed'

const line = { label: 'Boy', M: '6"', T: '5', Sv: '5+', W: '1', Ld: '7+', OC: '2' }
const [old, choppa] = [{ ...weapon('Big shoota'), a: '2' }, weapon('Choppa')]

/**
 * A function, because applyPrintedCard changes the sheet it is given, so each test needs a fresh
 * one.
 */
const boyz = (): SheetFacts => ({
  ...datasheet('Boyz', {
    keywords: ['Mob', 'Boyz'],
    cardFactionKeywords: ['Goffs'],
    statlines: [{ ...line, base: '32mm' }],
    weapons: [old, choppa],
    abilities: ['Waaagh!', 'Old Trick', 'Squig (Aura)', 'Bomb Squigs'].map((name) => ({
      name,
      description: '',
    })),
    ruleRefs: ['Waaagh!'],
    composition: {
      models: [
        {
          name: 'Boy',
          fixedWeapons: [choppa],
          weaponGroups: [
            {
              name: 'Gun',
              options: [
                { name: 'Big shoota', weapons: [old] },
                { name: 'Bomb Squigs', weapons: [], grantsAbility: ['Bomb Squigs'] },
              ],
            },
          ],
        },
      ],
    },
  }),
  wordings: {},
})

/**
 * Each rule has a text here. With an empty one, a rule outside the core rules would count as an
 * army rule.
 */
const card: PrintedSheet = {
  name: 'Boyz',
  keywords: ['Infantry', 'Boyz'],
  factionKeywords: ['Orks'],
  statlines: [{ ...line, W: '2' }],
  invulnerable: '6+',
  weapons: [{ ...weapon('Big shootah'), a: '3' }, weapon('Choppa'), weapon('Rokkit')],
  abilities: ['Waaagh!', 'Squig', 'Bomb Squig', 'New Trick'].map((name) => ({ name, text: name })),
  size: { min: 10, max: 20 },
  wargear: [],
  base: '32mm',
}

const laid = (from: 'own' | 'shared' | 'other', printed: Partial<PrintedSheet> = {}) => {
  const sheet = boyz()
  applyPrintedCard(sheet, { ...card, ...printed }, from, () => 'mark')
  return sheet
}
const names = (list: { name: string }[]) => list.map(({ name }) => name)

test('a printed card updates a datasheet’s values, names and keywords, but not which models can carry which items', () => {
  const { statlines, weapons, abilities, keywords, cardFactionKeywords, composition } = laid('own')
  expect(statlines[0]?.W).toBe('2')
  expect([keywords, cardFactionKeywords]).toEqual([['Infantry', 'Boyz'], ['Orks']])
  // Old Trick goes because neither the card nor a model's options have it. Bomb Squigs is granted
  // by an option, so it is renamed in its place. The save comes before New Trick because statlines
  // are applied before abilities.
  expect(names(abilities)).toEqual([
    'Waaagh!',
    'Squig (Aura)',
    'Bomb Squig',
    'Invulnerable Save',
    'New Trick',
  ])
  // `ref` marks a weapon that is on the card but that no model has.
  expect(weapons.map(({ name, a, ref }) => [name, a, ref])).toEqual([
    ['Big shootah', '3', undefined],
    ['Choppa', choppa.a, undefined],
    ['Rokkit', weapon('Rokkit').a, true],
  ])
  expect(composition?.models[0]?.weaponGroups[0]?.options).toMatchObject([
    { name: 'Big shootah', weapons: [{ name: 'Big shootah', a: '3' }] },
    { name: 'Bomb Squig', grantsAbility: ['Bomb Squig'] },
  ])
})

test('picks in saved lists follow an item that is printed under another name', () => {
  expect(laid('own').composition?.optionMigrations).toEqual([
    { from: ['Big shoota'], to: 'Big shootah' },
    { from: ['Bomb Squigs'], to: 'Bomb Squig' },
  ])
  // The table of weapons may lack a name that is in the list of wargear.
  expect(names(laid('own', { wargear: ['Big shoota'] }).weapons)).toContain('Big shoota')
})

test('a card from a book that several armies share doesn’t change an army’s own rules or faction keywords, and another army’s card only changes characteristics', () => {
  // Oath has no text, so a shared card's army rule is skipped and no printed rule remains. Waaagh!
  // stays as one of the sheet's `ruleRefs`, and Bomb Squigs because an option grants it.
  const shared = laid('shared', { abilities: [{ name: 'Oath', text: '' }] })
  expect([names(shared.abilities), shared.cardFactionKeywords]).toEqual([
    ['Waaagh!', 'Bomb Squigs', 'Invulnerable Save'],
    ['Goffs'],
  ])
  // The slice leaves out a fifth row: the invulnerable save is added even from another army's
  // card.
  const other = laid('other')
  expect([other.statlines[0]?.W, names(other.abilities).slice(0, 4)]).toEqual(['2', names(boyz().abilities)])
})

test('a pilot missing from the printed card keeps his characteristics, and a model printed under another name gets the card’s', () => {
  const pilot = { label: 'Pilot', M: '6"', T: '3', Sv: '4+', W: '1', Ld: '6+', OC: '0' }
  const sheet = {
    ...boyz(),
    statlines: [
      { ...line, label: 'Mob Boy', base: '' },
      { ...pilot, base: '25mm' },
    ],
  }
  // Differs from the pilot in all six characteristics, so he gets no printed line. Mob Boy shares
  // T 5 and Ld 7+ with it, which is enough for a match without the same name.
  const walker = { label: 'Boy', M: '10"', T: '5', Sv: '3+', W: '26', Ld: '7+', OC: '10' }
  applyPrintedCard(sheet, { ...card, statlines: [walker] }, 'own', () => 'mark')
  expect(sheet.statlines.map(({ label, W }) => [label, W])).toEqual([
    ['Mob Boy', '26'],
    ['Pilot', '1'],
  ])
})
