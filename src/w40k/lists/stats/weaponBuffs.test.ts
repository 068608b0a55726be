/*
 * Checks how changes from Enhancements and Crusade honours end up on printed weapons. The first
 * two tables test scope matching and dice arithmetic by themselves. The later tests put a card
 * into a stubbed faction, build a one-unit army with `listed`, and pass its result to
 * `weaponBuffer`, `pickedWeapons` or `activeWeaponKeywordGrants`. Card names serve as the sources
 * that the assertions look for, so a card's key in `cards` is part of what is expected.
 */
import { expect, test } from 'vitest'
import type { StatMod, WeaponProfile, WeaponScope } from '@/w40k/data/records'
import { group, model, option, unit, weapon } from '@/w40k/data/testing'
import { army, sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { crusadeCard } from '@/w40k/lists/testing'
import { bearerLoadout, bearerRowName, pickedWeapons } from './pickedWeapon'
import { activeWeaponKeywordGrants, bumpDice, weaponBuffer } from './weaponBuffs'
import { weaponMatches } from './weaponScope'

const gun = (name: string, ...keywords: string[]): WeaponProfile => ({ ...weapon(name), keywords })

// Names are compared as a whole, without a leading mark, firing mode or plural s, so “Twin pulse
// carbine” is a different weapon. A keyword may be followed by a value but not by another word,
// which is why “Heavy Recoil” is not “Heavy”.
test.each<[WeaponScope, WeaponProfile, boolean]>([
  [{ names: ['pulse carbine'] }, gun('Pulse Carbines'), true],
  [{ names: ['pulse carbine'] }, gun('➤ Pulse carbine – overcharge'), true],
  [{ names: ['pulse carbine'] }, gun('Twin pulse carbine'), false],
  [{ keywords: ['Sustained Hits'] }, gun('A', 'Sustained Hits D3'), true],
  [{ keywords: ['Heavy'] }, gun('A', 'Heavy Recoil'), false],
  [{ withoutKeywords: ['melta'] }, gun('A', 'Melta 2'), false],
  [{ kind: 'ranged', damageEquals: 1 }, gun('A'), true],
  [{ nameIncludes: ['FLAMER'] }, gun('Heavy flamer'), true],
])(
  'whether the weapon scope %j includes a weapon depends on its name, kind, damage and keywords: %j',
  (scope, profile, holds) => {
    expect(weaponMatches(scope, profile)).toBe(holds)
  },
)

// A modifier that reaches zero disappears: “D3-1” raised by 1 gives -1 + 1 = 0, so only “D3” is
// left. Text that is neither a number nor dice comes back unchanged.
test.each([
  ['D6', 1, 'D6+1'],
  ['D6 + 1', -1, 'D6'],
  ['2D6', 1, '2D6+1'],
  ['D3', -1, 'D3-1'],
  ['D3-1', 1, 'D3'],
  ['3', 1, '4'],
  ['*', 1, '*'],
])('a characteristic of %s can be changed by %s if it is a number or dice', (text, step, result) => {
  expect(bumpDice(text, step)).toBe(result)
})

// ---- Weapons of a unit in a list ----

const cards: Record<string, StatMod[]> = {
  Blessed: [{ weaponDelta: { d: 1 }, weaponScope: { kind: 'ranged' } }],
  Cursed: [{ weaponDelta: { d: -3, ap: 1 } }],
  Dull: [{ weaponDelta: { ap: 1 } }],
  Quick: [{ weaponKeywords: ['Lethal Hits', 'Sustained Hits 1'], unitWide: true }],
  Tuned: [{ weaponDelta: { s: 1 }, oneWeapon: true, weaponScope: { kind: 'ranged' } }],
}
// “Shiny” has only text and no `statMods`, so its keyword and the raise have to be read from its
// wording.
stubFaction('space-marines', {
  units: [sheet('Squad')],
  detachments: [
    {
      name: 'D',
      enhancements: [
        ...Object.entries(cards).map(([name, statMods]) => ({ name, statMods })),
        {
          name: 'Shiny',
          text: 'Ranged attacks made by this unit have [SUSTAINED HITS 1]. Where an attack has [SUSTAINED HITS] anyway, its value is 1 higher instead.',
        },
      ],
    },
  ],
})

const pistol = gun('Pistol', 'Sustained Hits D3')
const pistols = group('Sidearm', [option('Pistol', { weapons: [pistol] })])
/**
 * The unit has two models, so there is one besides the bearer. The pistol is an option, while the
 * weapons passed in are fixed equipment; both kinds count towards what the bearer carries.
 */
const squad = (...weapons: WeaponProfile[]) =>
  sheet('Squad', [], {
    weapons: [pistol, ...weapons],
    pricing: [{ models: 2, points: 100 }],
    composition: unit([model('Trooper', [pistols], { fill: true, fixedWeapons: weapons })]),
  })
const listed = (enhancementName: string, data = squad()) => {
  const roster = army([{ uid: 'Squad', enhancementName }], { detachmentNames: ['D'] })
  return { data, roster, rosterUnit: roster.units[0] }
}

test('a changed characteristic is marked and stays within its bounds', () => {
  const buffed = (name: string, printed = pistol) => weaponBuffer(listed(name))(printed)
  expect(buffed('Blessed', { ...pistol, d: 'D6' })).toMatchObject({
    weapon: { d: 'D6+1' },
    boosts: { d: 'up' },
    sources: ['Blessed'],
  })
  // Damage 3 - 3 would be 0 but stops at 1. AP is back at 0 after the change, so only damage is
  // marked.
  expect(buffed('Cursed', { ...pistol, d: '3' })).toMatchObject({
    weapon: { d: '1', ap: '0' },
    boosts: { d: 'down' },
    sources: ['Cursed'],
  })
  // The only change is undone by the bound, so the card is not named as a source either.
  expect(buffed('Dull')).toEqual({ weapon: pistol, boosts: {}, sources: [] })
})

test('a weapon is not given a keyword again with another value', () => {
  const args = listed('Quick')
  const { weapon: quick, sources } = weaponBuffer({ ...args, keywords: true })(pistol)
  // “Sustained Hits 1” belongs to the same family as the printed “Sustained Hits D3” and is
  // dropped, while “Lethal Hits” is new and goes to the end.
  expect([quick.keywords, sources]).toEqual([['Sustained Hits D3', 'Lethal Hits'], ['Quick']])
  // Without `keywords`, a card that grants nothing else is filtered out, and the very same object
  // is returned.
  expect(weaponBuffer(args)(pistol).weapon).toBe(pistol)
  // The grants are listed as the card gives them, whatever keywords the weapon already has.
  expect(activeWeaponKeywordGrants(args).map((grant) => grant.keyword)).toEqual([
    'Lethal Hits',
    'Sustained Hits 1',
  ])
})

test('the value of a keyword that the weapon already has is raised if the text says so', () => {
  const buffed = weaponBuffer({ ...listed('Shiny'), keywords: true })
  // The three weapons cover the three cases: no such keyword, so it is added; a number, 2 + 1 = 3;
  // and dice, where D3 becomes D3+1.
  const held = [gun('A'), gun('B', 'Sustained Hits 2', 'Heavy'), pistol].map(
    (weapon) => buffed(weapon).weapon.keywords,
  )
  expect(held).toEqual([['Sustained Hits 1'], ['Sustained Hits 3', 'Heavy'], ['Sustained Hits D3+1']])
})

test('an Enhancement changes its bearer’s weapon, but not the same weapon of other models', () => {
  const buffed = weaponBuffer(listed('Blessed'))
  // Without a row the bearer's change counts, since nothing says that the weapon is another
  // model's. Only `bearer: false` keeps the printed damage of 1.
  const damage = [undefined, { bearer: true }, { bearer: false }].map((row) => buffed(pistol, row).weapon.d)
  expect(damage).toEqual(['2', '2', '1'])
  expect(bearerLoadout(squad(), listed('Blessed').rosterUnit)).toEqual({
    model: 'Trooper',
    weapons: new Map([['pistol', 1]]),
  })
})

test('an Enhancement that improves one ranged weapon applies only if its bearer has just one', () => {
  const args = listed('Tuned')
  expect(pickedWeapons(args)).toMatchObject([{ key: 'pistol', copies: 1, source: 'Tuned' }])
  // The rifle is ranged too, so two of the bearer's weapons fit the scope and none is picked.
  expect(pickedWeapons(listed('Tuned', squad(gun('Rifle'))))).toEqual([])
  const buffed = weaponBuffer(args)
  // Being the bearer's row is not enough for a `oneWeapon` change: the row must also be marked as
  // picked, or Strength stays at 4.
  expect(buffed(pistol, { bearer: true }).weapon.s).toBe('4')
  expect(buffed(pistol, { bearer: true, picked: 'card' }).weapon.s).toBe('5')
})

test('each honour changes the weapon that it names, in addition to the one that an Enhancement changes', () => {
  const honours = ['Blade', 'Axe'].map((name) => ({
    kind: 'weapon-mod' as const,
    weapon: name,
    mods: ['Brutal'],
  }))
  // Both extra weapons are melee, so the pistol remains the only ranged weapon and “Tuned” still
  // applies. The datasheet has the axe first, but the result follows the order of the honours,
  // after the card.
  const data = squad(weapon('Axe', 'melee'), weapon('Blade', 'melee'))
  const { roster } = listed('Tuned', data)
  const rosterUnit = { ...roster.units[0]!, crusade: crusadeCard({ honours }) }
  expect(pickedWeapons({ data, roster, rosterUnit })).toEqual([
    { key: 'pistol', copies: 1, source: 'Tuned', by: 'card' },
    { key: 'blade', copies: 1, source: 'Weapon Modifications', by: 'honour' },
    { key: 'axe', copies: 1, source: 'Weapon Modifications', by: 'honour' },
  ])
})

test('weapon keywords from honours are added even if other granted keywords are left out', () => {
  const { data, roster } = listed('Quick', squad(weapon('Blade', 'melee')))
  const rosterUnit = {
    ...roster.units[0]!,
    crusade: crusadeCard({ honours: [{ name: 'Deadly Combatant' }] }),
  }
  // `keywords` is not set, so “Lethal Hits” from the card appears on neither weapon, but the
  // honour's keyword still reaches the blade.
  const buffed = weaponBuffer({ data, roster, rosterUnit })
  expect(data.weapons.map((profile) => buffed(profile).weapon.keywords)).toEqual([
    ['Sustained Hits D3'],
    ['Sustained Hits 1'],
  ])
})

test('the weapon of an Enhancement’s bearer is listed as “Plasma pistol (Bearer) – supercharge”, with the firing mode last', () => {
  expect(bearerRowName('Pistol', 'Bearer')).toBe('Pistol (Bearer)')
  expect(bearerRowName('Plasma pistol – supercharge', 'Bearer')).toBe('Plasma pistol (Bearer) – supercharge')
})
